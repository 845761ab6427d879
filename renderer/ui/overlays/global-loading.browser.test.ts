/*
 * Renders the loading overlay beside a start button, a text field and an optional close dialog, to
 * check what gets input while a command runs. Starting shows the overlay and keeps the function
 * that ends it, which the test calls last to see that the page takes input again.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import { h, ref } from 'vue'
import DialogLayout from './DialogLayout.vue'
import GlobalLoading from './GlobalLoading.vue'
import { useGlobalLoading } from './use-global-loading'

test('while a command runs, keys and clicks reach nothing but the close dialog and the one control in the overlay', async () => {
  const pinia = createPinia()
  // The call below runs outside a component and relies on the active Pinia. The app gets the same
  // instance, so that the test and the overlay share their state.
  setActivePinia(pinia)
  const loading = useGlobalLoading()
  let hide = () => {}
  const start = vi.fn(() => (hide = loading.show('启动实盘中…')))
  const quit = vi.fn()
  const stopAll = vi.fn()
  const closing = ref(false)
  render(
    () => [
      h(GlobalLoading, () => h('button', { onClick: stopAll }, '急停')),
      h('button', { onClick: start }, '启动'),
      h('input'),
      closing.value &&
        h(DialogLayout, { above: true, overLoading: true, showClose: false }, () =>
          h('button', { onClick: quit }, '退出'),
        ),
    ],
    { global: { plugins: [pinia] } },
  )
  await page.getByRole('button', { name: '启动' }).click()
  // The start button still has the focus, so each of these keys would normally press it again.
  await userEvent.keyboard('{Enter}{Enter} ')
  await page.getByRole('button', { name: '启动' }).click({ force: true })
  expect(start).toHaveBeenCalledTimes(1)
  expect(page.getByRole('button', { name: '启动' }).element()).toBe(document.activeElement)

  await userEvent.keyboard('{Tab}{Enter}')
  await page.getByRole('button', { name: '急停' }).click()
  // Once by Tab and Enter, once by the click.
  expect(stopAll).toHaveBeenCalledTimes(2)

  closing.value = true
  await page.getByRole('button', { name: '退出' }).click()
  await userEvent.keyboard('{Enter}')
  expect(quit).toHaveBeenCalledTimes(2)

  closing.value = false
  hide()
  await page.getByRole('textbox').fill('')
  // Real key presses show that the keyboard works again; fill sets the value without them.
  await userEvent.keyboard('手')
  await expect.element(page.getByRole('textbox')).toHaveValue('手')
})
