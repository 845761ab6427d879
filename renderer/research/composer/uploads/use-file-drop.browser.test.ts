/*
 * Renders a page that binds the drop handlers to a `main` element and fires synthetic drag events
 * at its two paragraphs. The same element and handlers serve the whole test, so the steps build on
 * each other: first the dragging flag, then the drops, whose callbacks are counted once at the
 * end.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-vue'
import { h, ref } from 'vue'
import { useFileDrop } from './use-file-drop'

test('files are taken anywhere on the page; folders, text and drops at the wrong time are not', async () => {
  const enabled = ref(true)
  const onFiles = vi.fn()
  const onFolderDrop = vi.fn()
  let drop!: ReturnType<typeof useFileDrop>
  const { container } = render({
    setup() {
      drop = useFileDrop({ enabled: () => enabled.value, scopeKey: () => '', onFiles, onFolderDrop })
      const { onDragEnter, onDragLeave, onDropCapture } = drop
      return () => h('main', { onDragenter: onDragEnter, onDragleave: onDragLeave, onDropCapture }, [h('p'), h('p')])
    },
  })
  const [first, second] = container.querySelectorAll('p')
  const files = new DataTransfer()
  files.items.add(new File(['x'], 'a.csv'))
  /** True when the page has claimed the event. */
  const fire = (type: string, target: Element, init: DragEventInit = {}) =>
    !target.dispatchEvent(new DragEvent(type, { dataTransfer: files, bubbles: true, cancelable: true, ...init }))

  // An empty `DataTransfer` carries no files, so `claim` leaves the event's default action alone.
  expect(fire('dragenter', first, { dataTransfer: new DataTransfer() })).toBe(false)
  fire('dragenter', first)
  fire('dragenter', second)
  fire('dragleave', first, { relatedTarget: second })
  expect(drop.isDraggingFiles.value).toBe(true)
  fire('dragleave', second, { relatedTarget: document.body })
  expect(drop.isDraggingFiles.value).toBe(false)

  // Escape, or the window's edge: the drag moves on to nothing.
  fire('dragenter', first)
  fire('dragenter', second)
  fire('dragleave', second)
  expect(drop.isDraggingFiles.value).toBe(false)
  // An answer that streams replaces what is under the pointer, which then reports nothing.
  fire('dragenter', second)
  // No `dragleave` follows the removal, so only the automatic reset after 1000 ms can clear the
  // flag.
  second.remove()
  expect(drop.isDraggingFiles.value).toBe(true)
  await vi.waitFor(() => expect(drop.isDraggingFiles.value).toBe(false), 5000)

  fire('drop', first)
  enabled.value = false
  // While disabled, the drop is still claimed but reaches neither callback.
  expect(fire('drop', first)).toBe(true)
  enabled.value = true
  // A `DataTransfer` built by script holds no directory, so the entry is faked; this drop must
  // count for `onFolderDrop` alone.
  vi.spyOn(DataTransferItem.prototype, 'webkitGetAsEntry').mockReturnValue({ isDirectory: true } as FileSystemEntry)
  fire('drop', first)
  expect(onFiles).toHaveBeenCalledOnce()
  expect(onFolderDrop).toHaveBeenCalledOnce()
})
