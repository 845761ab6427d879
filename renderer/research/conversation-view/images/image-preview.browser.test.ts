/*
 * Checks in a real browser how the preview zooms by wheel, pinch and button, reading the scale
 * label and the image's rectangle. Each test mounts through preview, which fixes the geometry so
 * that the expected numbers can be worked out.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-vue'
import ImagePreview from './ImagePreview.vue'

const SRC = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="400" height="400"/>')}`

async function preview() {
  const screen = await render(ImagePreview, { props: { src: SRC, alt: 'chart' } })
  const image = screen.container.querySelector('img')!
  const stage = image.parentElement!
  // Stage and picture both measure 400 px, so at natural size the image's corner is also the
  // stage's corner.
  stage.style.cssText = 'flex: none; width: 400px; height: 400px'
  await expect.poll(() => image.naturalWidth).toBe(400)
  await screen.getByRole('button', { name: '原始尺寸' }).click()
  const { left, top } = image.getBoundingClientRect()
  const corner = { clientX: left, clientY: top }
  const wheel = async (init: WheelEventInit, times = 1) => {
    for (let at = 0; at < times; at++) stage.dispatchEvent(new WheelEvent('wheel', { cancelable: true, ...init }))
    // A rectangle measured during an animation would be an intermediate one.
    await expect.poll(() => image.getAnimations()).toEqual([])
  }
  const scale = () => screen.container.querySelector('.scale')!.textContent
  return { screen, image, corner, wheel, scale }
}

// Twenty steps of -5 add up to one notch of -100. Each pinch step zooms by exp(ln 2 / 20), so
// twenty of them double the scale, while a delta of 100 is too long for a pinch and gives 1 / 1.1.
test.each<[string, WheelEventInit, number, string]>([
  ['a notch of a mouse wheel', { deltaY: -100 }, 1, '110%'],
  ['the same distance on a touchpad', { deltaY: -5 }, 20, '110%'],
  ['scrolling sideways', { deltaX: 100 }, 5, '100%'],
  ['fingers that move to twice their distance', { deltaY: (-100 * Math.LN2) / 20, ctrlKey: true }, 20, '200%'],
  ['a mouse wheel with Ctrl', { deltaY: 100, ctrlKey: true }, 1, '90.9%'],
])('%s', async (_, init, times, expected) => {
  const { wheel, scale } = await preview()
  await wheel(init, times)
  expect(scale()).toBe(expected)
})

test('the wheel keeps the point under the pointer, the buttons keep the centre', async () => {
  const { screen, image, corner, wheel } = await preview()
  await wheel({ deltaY: -100, ...corner }, 12)
  expect(image.getBoundingClientRect()).toMatchObject({
    x: expect.closeTo(corner.clientX),
    y: expect.closeTo(corner.clientY),
  })

  const stage = image.parentElement!.getBoundingClientRect()
  const centre = () => {
    const { x, width } = image.getBoundingClientRect()
    return (stage.x + stage.width / 2 - x) / width
  }
  const before = centre()
  // Twelve notches scale by about 3.14, which puts the stage's centre at 200 / 1255, or 0.16 of
  // the width. At 0.5 the next check would prove little.
  expect(before).toBeLessThan(0.4)
  await screen.getByRole('button', { name: '放大' }).click()
  expect(centre()).toBeCloseTo(before)
})
