import { defineAsyncComponent, type AsyncComponentLoader, type Component } from 'vue'
import { allDialogsClosed } from './use-open-dialog'

const RETRY_MS = 500

/**
 * A dialog that loads when it is first opened, also if another program holds its file at that moment. It opens over none
 * that the user has opened meanwhile.
 */
export const lazyDialog = <Dialog extends Component>(loader: AsyncComponentLoader<Dialog>) =>
  defineAsyncComponent({
    async loader() {
      const dialog = await loader()
      await allDialogsClosed()
      return dialog
    },
    onError: (_, retry) => void setTimeout(retry, RETRY_MS),
  })
