import type { Plugin } from 'vite'

const EVALUATION = "new Function('width', 'height', 'dpr', 'return ' + exprRes[1])"

/**
 * Compiles a texture size such as "width * dpr / 4", or a bracketed list of them. Its source is copied into the
 * library, so it must not refer to anything outside itself.
 */
export function compileSizeExpression(expression: string) {
  return (width: number, height: number, dpr: number): number | number[] => {
    const names: Record<string, number> = { width, height, dpr }
    const sizes = expression
      .replace(/[[\]\s]/g, '')
      .split(',')
      .map((product) =>
        product.split(/(?=[*/])/).reduce((size, factor) => {
          const term = factor.replace(/^[*/]/, '')
          const value = term in names ? names[term] : Number(term)
          return factor.startsWith('/') ? size / value : size * value
        }, 1),
      )
    return expression.includes('[') ? sizes : sizes[0]
  }
}

/** The WebGL library under the 3D charts evaluates its texture sizes, which the content security policy forbids. */
export function noEvalPlugin(): Plugin {
  const rewrite = {
    name: 'corvane-no-eval',
    transform: {
      filter: { id: /claygl[\\/]src[\\/]createCompositor\.js/ },
      handler(code: string) {
        if (!code.includes(EVALUATION)) throw new Error('claygl has changed: update tools/vite/no-eval-plugin.ts')
        return { code: code.replace(EVALUATION, () => `(${compileSizeExpression.toString()})(exprRes[1])`), map: null }
      },
    },
  }
  // The development server bundles dependencies in a step of its own.
  return { ...rewrite, config: () => ({ optimizeDeps: { rolldownOptions: { plugins: [rewrite] } } }) }
}
