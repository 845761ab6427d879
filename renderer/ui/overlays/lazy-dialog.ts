import { defineAsyncComponent, type AsyncComponentLoader, type Component } from 'vue'

const RETRY_MS = 500

/** A dialog that loads when it is first opened, also if another program holds its file at that moment. */
export const lazyDialog = <Dialog extends Component>(loader: AsyncComponentLoader<Dialog>) =>
  defineAsyncComponent({ loader, onError: (_, retry) => void setTimeout(retry, RETRY_MS) })
