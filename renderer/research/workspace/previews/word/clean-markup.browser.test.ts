/*
 * Checks what cleanWordMarkup removes and what it leaves alone, by comparing the markup before and
 * after. It depends on a browser's own HTML and CSS parsing and serialisation.
 */
import { expect, test } from 'vitest'
import { cleanWordMarkup } from './clean-markup'

const PICTURE = 'data:image/png;base64,AAAA'

/**
 * The explicit body tag keeps a leading script, style or meta in the body; otherwise the parser
 * would put it in the head, outside the cleaned container. Scripts do not run in a document from
 * DOMParser.
 */
function cleaned(html: string): string {
  const { body } = new DOMParser().parseFromString(`<body>${html}`, 'text/html')
  cleanWordMarkup(body)
  return body.innerHTML
}

test.each([
  '<script>evil()</script><iframe srcdoc="evil"></iframe><meta content="evil"><base href="evil"><button>evil</button>',
  '<a href="javascript:evil()" ping="evil" id="evil" onclick="evil()">link</a>',
  '<img src="https://evil/a.png" srcset="evil"><img src="data:text/html;base64,evil">',
  '<svg><a href="evil"></a><use href="evil"/><set to="evil"/><image href="evil" xlink:href="evil"/></svg>',
  '<svg><rect fill="url(https://evil)"/></svg><math href="evil"><maction>evil</maction></math>',
  '<p style="background: url(https://evil)"></p>',
  `<p style='background-image: image-set("https://evil" 1x)'></p>`,
  '<p style="background: var(--a) url(https://evil)"></p>',
  String.raw`<p style="--a: \75rl(https://evil); --b: u\72 l(https://evil)"></p>`,
  `<p style='--a: a /*"*/ url(https://evil) /*"*/ b'></p>`,
  String.raw`<style>@import "https://evil"; @\69mport url(https://evil); p { & b { cursor: url(evil), auto } }</style>`,
  '<style>@font-face { font-family: a; src: url(https://evil) } @media all { p { background: url(evil) } }</style>',
  '<style>p { background: url("data:text/css;base64,evil") }</style>',
])('nothing is left of %s', (html) => {
  // Each case puts this word in whatever has to go, so harmless remains such as an empty paragraph
  // are fine.
  expect(cleaned(html)).not.toContain('evil')
})

test.each([
  `<p class="a" style="color: rgb(1, 2, 3); margin-top: calc(1em + 5px);">text<sup>1</sup></p><img src="${PICTURE}">`,
  `<svg><image href="${PICTURE}"></image><foreignObject width="100%"><p>box</p></foreignObject></svg>`,
  '<math><mfrac><mn>1</mn><mi>x</mi></mfrac></math>',
  `<style>p::before { content: "a(" counter(n) ")"; --bullet: url(${PICTURE}); }</style>`,
])('a document keeps %s', (html) => {
  // Exact equality means that new cases must be written as the browser serialises them, down to
  // spaces and closing semicolons.
  expect(cleaned(html)).toBe(html)
})

test('one bad declaration does not cost the others', () => {
  // The cursor goes because url is no allowed function unless it holds embedded data.
  expect(cleaned('<p style="color: red; cursor: url(evil), auto"></p>')).toBe('<p style="color: red;"></p>')
})
