/*
 * Checks the link format from both sides and then the text edits built on it. Valid references
 * must survive serializing and parsing unchanged, while links that differ from the exact form in
 * one detail must not be found at all. The later tests cover collecting, inserting at awkward
 * selections and appending. Most cases derive from one sample link, so a change to its form
 * reaches nearly the whole file.
 */
import { describe, expect, test } from 'vitest'
import { assetInlineReference, serializeInlineReference, type InlineReference } from './inline-reference'
import { appendReferences, collectReferences, insertReferences, parseInlineReferences } from './message-references'

/**
 * The link form of FILE below. Both must describe the same reference, because the tests compare
 * one with the other.
 */
const LINK = '[c.md](./a%20b/c.md "yune-ref:file")'
const FILE: InlineReference = { kind: 'file', path: 'a b/c.md', label: 'c.md' }

test.each<[InlineReference, string]>([
  [FILE, LINK],
  [
    { kind: 'directory', path: '行情/(旧)', label: 'a]\\b' },
    '[a\\]\\\\b](./%E8%A1%8C%E6%83%85/%28%E6%97%A7%29 "yune-ref:directory")',
  ],
  [
    { kind: 'skill', path: 'Skills/CustomSkills/x/y/SKILL.md', label: 'x' },
    '[x](./Skills/CustomSkills/x/y/SKILL.md "yune-ref:skill")',
  ],
  [
    { kind: 'asset', assetKind: 'factor_tuning', id: 'a b/c', label: 'F' },
    '[F](yune://factor-tuning/a%20b%2Fc "yune-ref:asset")',
  ],
])('%o round-trips as %s', (reference, link) => {
  expect(serializeInlineReference(reference)).toBe(link)
  // The lead-in is two UTF-16 units long, so the match starts at 2. The full stop right behind the
  // link must not become part of it.
  expect(parseInlineReferences(`见 ${link}。`)).toEqual([{ from: 2, to: 2 + link.length, reference }])
})

// Each row alters one detail of a valid link, so a failure points to the rule that was loosened.
test.each([
  ['an image', `!${LINK}`],
  ['an escaped bracket', `\\${LINK}`],
  ['another escape in the label', LINK.replace('c.md', 'c\\.md')],
  ['a line break in the label', LINK.replace('c.md', 'c\nmd')],
  ['an unknown kind', LINK.replace('ref:file', 'ref:image')],
  ['two spaces before the title', LINK.replace(' "', '  "')],
  ['single quotes', LINK.replaceAll('"', "'")],
  ['an encoded slash', LINK.replace('b/c', 'b%2Fc')],
  ['lower-case digits', LINK.replace('%20', '%e8%a1%8c')],
  ['a needless escape', LINK.replace('c.md "', '%63.md "')],
  ['a trailing slash', LINK.replace('.md "', '.md/ "')],
  ['a hidden file', LINK.replace('/c.md', '/.c.md')],
  ['a way out of the workspace', LINK.replace('a%20b', '..')],
  ['a skill that is none', LINK.replace('ref:file', 'ref:skill')],
  ['an unknown asset kind', '[F](yune://wallet/1 "yune-ref:asset")'],
  ['an asset below another', '[F](yune://factor/1/2 "yune-ref:asset")'],
])('%s is not a reference', (_, text) => expect(parseInlineReferences(text)).toEqual([]))

// The template literal yields two backslashes. An even number leaves the bracket unescaped.
test('two backslashes escape each other, not the reference', () =>
  expect(parseInlineReferences(`\\\\${LINK}`)).toHaveLength(1))

test('references are collected once, a skill as its file', () => {
  const skill = serializeInlineReference({ kind: 'skill', path: 'Skills/YuneSkills/x/SKILL.md', label: 'x' })
  const asset = serializeInlineReference(assetInlineReference({ kind: 'factor', id: '1' }))
  // The links are joined without spaces, so this also covers adjoining references. The directory
  // link repeats the path of the first link and must not replace its "file" kind.
  const text = [LINK, LINK.replace('ref:file', 'ref:directory'), skill, asset, asset].join('')
  expect(collectReferences(text)).toEqual({
    workspaceReferences: [
      { kind: 'file', path: 'a b/c.md' },
      { kind: 'file', path: 'Skills/YuneSkills/x/SKILL.md' },
    ],
    assetReferences: [{ kind: 'factor', id: '1' }],
  })
})

describe('inserting', () => {
  const end = LINK.length
  // The columns are the name, the text, the selection passed in, the range expected to be replaced
  // and the text expected in its place.
  test.each([
    ['into nothing', '', [0, 0], [0, 0], LINK],
    ['behind "!"', 'a!', [9, 2], [2, 2], ` ${LINK}`],
    ['behind a backslash', 'a\\', [2, 2], [2, 2], ` ${LINK}`],
    ['near the start of a reference', LINK, [3, 3], [0, 0], LINK],
    ['in the very middle of one', LINK, [end / 2, end / 2], [end, end], LINK],
    ['over parts of two', LINK + LINK, [end - 1, end + 1], [0, 2 * end], LINK],
    ['between two', LINK + LINK, [end, end], [end, end], LINK],
  ])('%s', (_, text, [from, to], [start, stop], insert) => {
    const result = insertReferences(text, { from, to }, [FILE])
    expect(result).toMatchObject({ from: start, to: stop, insert, caret: start + insert.length })
    // Rebuilding the text from the range proves that both ways of applying the result agree.
    expect(result.text).toBe(text.slice(0, start) + insert + text.slice(stop))
  })

  test('invalid references change nothing', () => {
    // The leading dot makes serializing give an empty string. The selection 1 to 2 then collapses
    // to 1, so "b" survives.
    const hidden = { ...FILE, path: '.ssh/key' }
    expect(insertReferences('ab', { from: 1, to: 2 }, [hidden])).toEqual({
      text: 'ab',
      caret: 1,
      from: 1,
      to: 1,
      insert: '',
    })
  })
})

test('missing references are appended to the text', () => {
  const file = { kind: 'file', path: 'a b/c.md' }
  // The file is passed twice to show that one link is added. The fenced text needs a line break
  // rather than a space, and the last text already holds the link and stays as it is.
  const texts = ['', 'see', 'see ', '```\nx\n```', LINK].map((text) => appendReferences(text, [file, file], []))
  expect(texts).toEqual([LINK, `see ${LINK}`, `see ${LINK}`, `\`\`\`\nx\n\`\`\`\n${LINK}`, LINK])
  // The label shortens the id to eight characters, while the target keeps all ten.
  expect(appendReferences('', [], [{ kind: 'strategy_backtest', id: '0123456789' }])).toBe(
    '[Strategy Backtest · 01234567](yune://strategy-backtest/0123456789 "yune-ref:asset")',
  )
  // Of 25 distinct files, the 20 that the limit allows are linked.
  const many = Array.from({ length: 25 }, (_, at) => ({ kind: 'file', path: `f${at}` }))
  expect(parseInlineReferences(appendReferences('', many, []))).toHaveLength(20)
})
