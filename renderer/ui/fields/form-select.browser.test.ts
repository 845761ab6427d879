/*
 * Drives the select component in a browser, mostly through a small host component that holds the
 * chosen id and passes open events on to the shared dropdown flags. The host also logs each event,
 * so a test can check which events a key or a click causes, and in what order. Lists are looked up
 * by role in the whole document, and a lookup that finds nothing means that no list is open.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import { defineComponent, h, onMounted, onUnmounted, ref } from 'vue'
import FormSelect from './FormSelect.vue'
import { useDropdownStates } from './use-dropdown-states'

const options = [
  { id: 'a', name: '主力账户' },
  { id: 'b', name: '停用账户', disabled: true },
  { id: 'c', name: '股指账户' },
]

const log = vi.fn()
/** Two selects in a dialog that owns their open flags. */
const TwoSelects = defineComponent(() => {
  const chosen = ref('')
  const dropdowns = useDropdownStates(['account', 'workflow'])
  onMounted(dropdowns.setupGlobalDropdownListeners)
  onUnmounted(dropdowns.cleanupGlobalDropdownListeners)
  // The second select gets no options and a constant empty value, so that the tests have an empty
  // list to open.
  const select = (key: 'account' | 'workflow', placeholder: string) =>
    h(FormSelect<string>, {
      label: placeholder,
      placeholder,
      options: key === 'account' ? options : [],
      modelValue: key === 'account' ? chosen.value : '',
      isOpen: dropdowns.dropdownStates[key],
      'onUpdate:modelValue': (id: string) => {
        log('value', id)
        chosen.value = id
      },
      'onUpdate:is-open': (open: boolean) => {
        log('open', open)
        dropdowns.setDropdownState(key, open)
      },
      onValidate: () => log('validate'),
    })
  return () => h('div', [select('account', '账户'), select('workflow', '策略')])
})

const list = () => document.querySelector('[role=listbox]')

test('the keyboard opens the list, skips disabled options and selects', async () => {
  render(TwoSelects)
  ;(page.getByRole('combobox').first().element() as HTMLElement).focus()
  await userEvent.keyboard('{Enter}{ArrowDown}{ArrowDown}')
  // Drops the events of opening and moving, so that the next check sees only those of the
  // selecting Enter.
  log.mockClear()
  await userEvent.keyboard('{Enter}')
  // The order matters: the host stores the new value before validation is asked for, so a
  // validator would read the new choice.
  expect(log.mock.calls).toEqual([['value', 'c'], ['open', false], ['validate']])
  await expect.element(page.getByRole('combobox').first()).toHaveTextContent('股指账户')
  await userEvent.keyboard('{Enter}{Escape}')
  expect(list()).toBeNull()
})

test('one list is open at a time, 4px below its box, and an outside click closes it', async () => {
  render(TwoSelects)
  const [account, workflow] = page.getByRole('combobox').all()
  await workflow!.click()
  expect(list()!.textContent).toBe('暂无数据')
  expect(list()!.getBoundingClientRect().top - workflow!.element().getBoundingClientRect().bottom).toBe(4)
  await account!.click()
  // Opening one key first sets all flags to false, so the empty list is gone and only the one with
  // three options is left.
  expect([...document.querySelectorAll('[role=listbox]')].map((open) => open.children.length)).toEqual([3])
  log.mockClear()
  await page.getByText('停用账户').click({ force: true })
  expect(log).not.toHaveBeenCalled()
  // The document's pointerdown listener resets the flags itself. The position has to lie outside
  // the open dropdown.
  await userEvent.click(document.body, { position: { x: 600, y: 500 } })
  expect(list()).toBeNull()
})

test('an invalid select says so, and why', async () => {
  render(FormSelect<string>, { props: { label: '策略', options: [], errorMessage: '请选择工作流' } })
  const select = page.getByRole('combobox', { name: '策略' })
  await expect.element(select).toBeInvalid()
  await expect.element(select).toHaveAccessibleDescription('请选择工作流')
})
