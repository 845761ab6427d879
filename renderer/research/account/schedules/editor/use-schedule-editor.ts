import { until } from '@vueuse/core'
import { computed, onScopeDispose, reactive, ref, shallowRef, toRef, watch } from 'vue'
import { schedulesApi } from '@/renderer/research/foundation/endpoints/schedules-api'
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import { useI18n } from '@/renderer/research/foundation/i18n'
import { useDialogs } from '@/renderer/research/foundation/kit'
import { createLoginRecords } from '@/renderer/research/foundation/login-records'
import { useResearchList } from '@/renderer/research/foundation/requests/research-list'
import type { Schedule, ScheduleInput } from '@/renderer/research/foundation/records/schedules'
import { commandOn, tellUnseen } from '@/renderer/research/foundation/unseen-failure'
import { loginSignal } from '@/renderer/shell/auth/login-signal'
import type { ScheduleList } from '../list/use-schedule-list'
import type { ChannelTargets } from '../use-channel-targets'
import type { PageActions } from '../use-page-actions'
import { useSignInGuard } from '../use-sign-in-guard'
import { newScheduleForm, scheduleToForm, type ScheduleForm } from './schedule-form'
import { newSaves, remainingSaves, sendTask, type TaskSaves } from './task-saves'
import { isKnownKind, validateScheduleForm, type FormErrors, type FormField } from './validate-form'

const PREVIEW_COUNT = 3

interface LeftForm {
  saves: TaskSaves
  form: ScheduleForm
  error: string
  /** Aborted when its user signs out. */
  login: AbortSignal
}

/** By task; a new one has no id. A save goes on when its dialog or page closes, and its form is kept here if it fails. */
const leftForms = new Map<string | undefined, LeftForm>()

/** Whichever page is open: the text of a task that is still being saved would be typed, and saved, once more. */
const saving = createLoginRecords(() => ({ isUnderWay: false }))

export type ScheduleEditorState = ReturnType<typeof useScheduleEditor>

export function useScheduleEditor(actions: PageActions, channels: ChannelTargets, list: ScheduleList) {
  const { t } = useI18n()
  const noteSignIn = useSignInGuard()
  const dialogs = useDialogs()
  const isOpen = ref(false)
  const isSaving = toRef(saving(''), 'isUnderWay')
  const saves = shallowRef(newSaves())
  const edited = computed(() => saves.value.edited)
  const form = shallowRef(newScheduleForm())
  const openingZone = ref(form.value.timezone)
  const touched = reactive(new Set<FormField>())
  const isSubmitted = ref(false)
  const preview = useResearchList<string[] | undefined>(undefined)
  const previewTimes = toRef(preview, 'data')
  // A failed preview and a failed save share the form's one error line.
  const formError = toRef(preview, 'failure')
  /** After a failed save the listed tasks may be outdated, and every further edit would conflict with them. */
  let isListOutdated = false
  /** What closing the dialog does not lose: the form as it was opened, or as it is being saved. */
  let openedForm = form.value
  let sentForm = form.value
  let isAsking = false

  const validate = () => validateScheduleForm(form.value, channels, t)
  const errors = computed(() => validate().errors)
  const shownErrors = computed<FormErrors>(() =>
    Object.fromEntries(
      Object.entries(errors.value).filter(([field]) => isSubmitted.value || touched.has(field as FormField)),
    ),
  )
  const isCreating = computed(() => isOpen.value && !edited.value)

  function clearPreview(): void {
    preview.abort()
    previewTimes.value = undefined
  }
  watch(form, clearPreview, { flush: 'sync' })

  /** The state is reset here and not on closing, so that the dialog keeps its content while it fades out. */
  function open(schedule?: Schedule): void {
    if (!schedule && isCreating.value) return
    actions.clearNotices()
    if (isSaving.value) {
      const message = t(
        '上一个任务仍在保存，请稍候再试。',
        '上一個任務仍在儲存，請稍候再試。',
        'The previous task is still being saved. Try again in a moment.',
      )
      return actions.notify('edit', { tone: 'info', message })
    }
    if (schedule && !isKnownKind(schedule.kind)) {
      const message = t(
        '此任务的排程类型较新，当前版本无法编辑，请更新客户端。',
        '此任務的排程類型較新，目前版本無法編輯，請更新用戶端。',
        'This version cannot edit the task’s newer schedule type. Please update the client.',
      )
      return actions.notify('edit', { tone: 'info', message })
    }
    saves.value = newSaves(schedule)
    form.value = schedule ? scheduleToForm(schedule) : newScheduleForm()
    openedForm = form.value
    openingZone.value = form.value.timezone
    formError.value = ''
    touched.clear()
    isSubmitted.value = false
    isListOutdated = false
    isOpen.value = true
    takeLeftForm(schedule?.id)
  }

  function takeLeftForm(id: string | undefined): void {
    const left = leftForms.get(id)
    leftForms.delete(id)
    if (!left || left.login.aborted) return
    saves.value = left.saves
    form.value = left.form
    formError.value = left.error
  }

  watch(
    () => list.schedules,
    (schedules) => {
      for (const [id, left] of leftForms) {
        const saves = remainingSaves(left.saves, schedules)
        if (saves === left.saves) continue
        leftForms.delete(id)
        if (saves) leftForms.set(saves.edited?.id, { ...left, saves })
      }
    },
  )

  function close(): void {
    isOpen.value = false
    // A save goes on without its dialog.
    if (isSaving.value) return
    preview.abort()
    if (isListOutdated) void list.loadSchedules()
  }
  onScopeDispose(() => (isOpen.value = false), true)

  const isChangedSince = (earlier: ScheduleForm) => JSON.stringify(form.value) !== JSON.stringify(earlier)

  /** A click beside the dialog or Escape must not drop a long prompt. */
  async function requestClose(): Promise<void> {
    const wasSaving = isSaving.value
    const isChanged = isChangedSince(wasSaving ? sentForm : openedForm)
    if (isAsking) return
    isAsking = true
    const mayClose =
      !isChanged ||
      (await dialogs.confirm({
        title: t('放弃未保存的任务内容？', '放棄未儲存的任務內容？', 'Discard the unsaved task?'),
        confirmLabel: t('放弃', '放棄', 'Discard'),
        danger: true,
      }))
    isAsking = false
    // Only what was typed since may go. That the save has failed meanwhile, nobody has seen yet.
    const hasFailed = wasSaving && !isSaving.value && formError.value !== ''
    if (mayClose && !hasFailed) close()
  }

  function change(fields: Partial<ScheduleForm>): void {
    form.value = { ...form.value, ...fields }
  }

  function touch(field: FormField): void {
    touched.add(field)
    formError.value = ''
  }

  function edit<Field extends FormField>(field: Field, value: ScheduleForm[Field]): void {
    change({ [field]: value })
    touch(field)
  }

  function submittedBody(): ScheduleInput | undefined {
    isSubmitted.value = true
    formError.value = ''
    if (Object.keys(errors.value).length > 0) return undefined
    // The start time may have passed since the last change.
    const fresh = validate()
    formError.value = Object.values(fresh.errors).at(0) ?? ''
    return formError.value ? undefined : fresh.body
  }

  async function previewSchedule(): Promise<void> {
    clearPreview()
    const body = submittedBody()
    if (!body) return
    await preview.load(
      (signal) => schedulesApi.preview(body, signal),
      ({ times }) => times.slice(0, PREVIEW_COUNT),
    )
  }

  /** Returns whether it was saved. */
  async function send(body: ScheduleInput, isCurrent: () => boolean, login: AbortSignal): Promise<boolean> {
    try {
      await sendTask(saves.value, body, login)
      return true
    } catch (error) {
      isListOutdated = true
      const message = resolveErrorMessage(error)
      if (isOpen.value && isCurrent()) formError.value = message
      else if (!login.aborted) {
        saves.value.left = body
        leftForms.set(edited.value?.id, { saves: saves.value, form: sentForm, error: message, login })
        tellUnseen(commandOn(t('保存任务', '儲存任務', 'Save task'), body.title), error, message)
        void list.showChange(isCurrent)
      }
      return false
    }
  }

  async function saveSchedule(): Promise<void> {
    const body = isOpen.value && !isSaving.value && submittedBody()
    if (!body) return
    const isCurrent = noteSignIn()
    const login = loginSignal()
    isSaving.value = true
    sentForm = form.value
    // Another command may be under way, such as a pause of this task.
    await until(() => !actions.isBusy).toBe(true)
    actions.isBusy = true
    const isSaved = !login.aborted && (await send(body, isCurrent, login))
    isSaving.value = false
    if (isSaved) {
      if (isCurrent()) {
        preview.abort()
        openedForm = sentForm
        // What was typed since the press waits for the next one.
        isOpen.value &&= isChangedSince(sentForm)
        if (isOpen.value) saves.value.edited ??= saves.value.created
      }
      await list.showChange(isCurrent)
      if (isCurrent()) actions.notify('save', { tone: 'success', message: t('任务已保存', '任務已儲存', 'Task saved') })
    }
    actions.isBusy = false
  }

  return reactive({
    isOpen,
    isCreating,
    isSaving,
    edited,
    form,
    openingZone,
    errors: shownErrors,
    formError,
    previewTimes,
    isPreviewing: toRef(preview, 'loading'),
    open,
    close,
    requestClose,
    change,
    touch,
    edit,
    previewSchedule,
    saveSchedule,
  })
}
