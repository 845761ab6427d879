/*
 * Exercises the form without its dialog: it is filled from a stored record, changed, validated and
 * turned into a request body. Each test gets a new form, while the stored agent strategy, which
 * trades automatically, is shared and must not be modified.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { ProductStrategy } from '@/renderer/trading/api/futures-records'
import { useFirmofferForm } from './use-firmoffer-form'

vi.mock('@/renderer/shell/auth/session', () => ({ getUserId: () => '7' }))

let form: ReturnType<typeof useFirmofferForm>
beforeEach(() => {
  form = useFirmofferForm()
})

/**
 * The name is a single space, which counts as blank, so fill falls back to strategyName.
 */
const stored = {
  futureAccount: '88120037',
  strategyId: 'wf-1',
  name: ' ',
  strategyName: '金银比',
  workflowType: 'Agent',
  tradeMode: 'auto_approved',
} as ProductStrategy

test('automatic trading must be acknowledged again before it is saved', () => {
  form.fill(stored)
  expect(form.fields).toMatchObject({
    kind: 'agent',
    name: '金银比',
    tradeMode: 'auto_approved',
    riskAcknowledged: false,
  })
  // Account, workflow and name are all filled, so the missing acknowledgement is the only reason
  // for the refusal.
  expect(form.validateForm()).toBe(false)
  expect(form.problems.riskAcknowledged).toBe('请先确认风险提示')
  form.fields.riskAcknowledged = true
  expect(form.validateForm()).toBe(true)
  expect(form.toBody()).toMatchObject({ workflowType: 'Agent', tradeMode: 'auto_approved', riskAcknowledged: true })

  form.chooseTradeMode('confirm_required')
  expect(form.toBody()).toMatchObject({ tradeMode: 'confirm_required' })
  // The key is left out altogether, not sent as false.
  expect(form.toBody()).not.toHaveProperty('riskAcknowledged')
})

test('saving a strategy that only shows signals does not make it trade', () => {
  // This mode is not offered in the form, so fill stores undefined, and the body then names no
  // mode that would replace the present one.
  form.fill({ ...stored, tradeMode: 'signal_only' })
  expect(form.validateForm()).toBe(true)
  expect(form.toBody().tradeMode).toBeUndefined()
  form.chooseTradeMode('confirm_required')
  expect(form.toBody().tradeMode).toBe('confirm_required')
})

test('changing the kind resets the workflow and the trade mode', () => {
  form.fill(stored)
  form.chooseKind('factor')
  expect(form.validateForm()).toBe(false)
  // chooseKind has emptied the workflow and set the mode back to confirm_required, so nothing is
  // left to acknowledge.
  expect(form.problems).toMatchObject({ workflow: '请选择工作流', riskAcknowledged: '' })
  form.fields.workflow = 'wf-2'
  expect(form.toBody()).toEqual({
    accountId: '88120037',
    strategyId: 'wf-2',
    name: '金银比',
    modifyUser: '7',
    workflowType: 'factor',
  })
})
