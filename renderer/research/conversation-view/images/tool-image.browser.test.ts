/*
 * Takes a tool image through a failed request, bytes that do not decode, a successful load and a
 * remount. The mocked fetch gives three answers in order, so the number of calls shows which steps
 * needed the network.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-vue'
import type { TimelineBlock } from '@/renderer/research/foundation/records/conversation-run'
import NativeToolImage from './NativeToolImage.vue'

const PICTURE = new Blob(['<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8"/>'], { type: 'image/svg+xml' })

afterEach(() => vi.restoreAllMocks())

test('a failed or undecodable image can be loaded again; its URL is released, but a row that returns needs no request', async () => {
  vi.spyOn(window, 'fetch')
    .mockResolvedValueOnce(new Response('', { status: 404 }))
    .mockResolvedValueOnce(new Response('no image'))
    .mockResolvedValueOnce(new Response(PICTURE))
  const revoke = vi.spyOn(URL, 'revokeObjectURL')
  const block = { id: 'block', kind: 'image', image: { image_id: 'image' } } as TimelineBlock
  const screen = await render(NativeToolImage, { props: { block, runId: 'run' } })

  // The first answer fails by its status and the second only when decoded; each click on retry
  // uses up the next answer.
  for (const error of ['图片加载失败', '图片无法读取或解码，请重试。']) {
    await expect.element(screen.getByRole('alert')).toHaveTextContent(error)
    await screen.getByRole('button', { name: '重试加载图片' }).click()
  }
  await expect.element(screen.getByRole('img', { name: '工具生成的图片' })).toBeInTheDocument()
  await screen.unmount()
  // One URL was made for the undecodable bytes and one for the picture; the 404 never got that
  // far.
  expect(revoke).toHaveBeenCalledTimes(2)

  const returned = await render(NativeToolImage, { props: { block, runId: 'run' } })
  expect(returned.container.querySelector('img')).not.toBeNull()
  expect(window.fetch).toHaveBeenCalledTimes(3)
})
