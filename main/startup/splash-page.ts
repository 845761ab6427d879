/*
 * Builds the splash as one HTML string without scripts. The options, which buildStartupReminder
 * can supply for a slow start, decide between three looks: the loading dots alone, a small hint
 * below them, or a compact page with a message and buttons. Clicks come back as links in the
 * velko-startup scheme whose remainder is the action, so the scheme, the button actions and the
 * intercepting code must agree.
 */
import { escapeHtml } from '@/common/html'

/**
 * The action is the word that ends up in the link; the label is plain text and is escaped when
 * rendered.
 */
export interface SplashButton {
  action: 'quit' | 'retry' | 'restart'
  label: string
  primary?: boolean
}

/** What one page of the splash shows; the notice is ignored beside an error. */
export interface SplashPageOptions {
  error?: string
  notice?: string
  buttons?: readonly SplashButton[]
  /**
   * Used only if it is a base64 data URL of an accepted picture type; otherwise the name is
   * written out.
   */
  logoDataUrl?: string
}

export const SPLASH_TITLE = 'Corvane 实盘客户端'
export const SPLASH_SCHEME = 'velko-startup://'
export const QUIT_BUTTON: SplashButton = { action: 'quit', label: '退出' }

/**
 * Used when an error comes without a button list of its own. An empty list counts as given and
 * shows no buttons.
 */
const DEFAULT_ERROR_BUTTONS: SplashButton[] = [QUIT_BUTTON, { action: 'retry', label: '重试', primary: true }]
/**
 * The runtime counterpart of the action type; a new action must be added in both places, or its
 * button is filtered out.
 */
const ACTIONS = ['quit', 'retry', 'restart']
/**
 * Anchored at the start and limited to base64 pictures, so a data URL with another type, such as
 * text/html, does not match.
 */
const PICTURE = /^data:image\/(svg\+xml|png|jpeg|webp);base64,/i
/**
 * Serves both as the earliest moment for offering a restart and as the step in which the waiting
 * time is reported.
 */
const RESTART_OFFER_MS = 30_000

/** What the splash says while the local backend takes its time. */
export function buildStartupReminder(elapsedMs: number, allowRestart: boolean): SplashPageOptions {
  // Without buttons this becomes the small hint. At 29,999 ms, or whenever a restart is not
  // allowed, the text stays general.
  if (elapsedMs < RESTART_OFFER_MS || !allowRestart) return { notice: '启动较慢，可能受网络影响，请稍候…' }
  // Rounds down to full steps: 30,000 ms gives 30, and 119,000 ms gives floor(3.97) * 30 = 90. The
  // lower limit above means it is never 0.
  const seconds = Math.floor(elapsedMs / RESTART_OFFER_MS) * 30
  return {
    notice: `已等待约 ${seconds} 秒，仍在启动。网络较慢时可能需要 1–2 分钟，就绪后会自动进入。`,
    buttons: [QUIT_BUTTON, { action: 'restart', label: '重启本地服务' }],
  }
}

/** The page has no script: its buttons are links that the main process intercepts. */
export function renderSplashPage(options: SplashPageOptions): string {
  // An error of blanks alone is trimmed to nothing and counts as no error, so the page stays in
  // its loading look.
  const error = options.error?.trim() ?? ''
  const notice = error ? '' : (options.notice?.trim() ?? '')
  // The filter runs after the defaults are chosen: if it removes every given button, the defaults
  // do not come back. It also guarantees that the action, which goes into the link unescaped, is
  // one of the known words.
  const buttons = (options.buttons ?? (error ? DEFAULT_ERROR_BUTTONS : [])).filter(({ action }) =>
    ACTIONS.includes(action),
  )
  // A text that needs reading or answering moves the brand to the top and gives the message the
  // room. A notice without buttons keeps the large centred look.
  const compact = Boolean(error || (notice && buttons.length))
  // An empty string fails the picture test, so a missing logo ends up as the written name.
  const logo = options.logoDataUrl ?? ''
  const brand = PICTURE.test(logo)
    ? `<img src="${escapeHtml(logo)}" alt="Corvane" width="144" height="36" draggable="false">`
    : '<span class="name">Corvane</span>'

  // STYLE is declared further down, which works because it is read when the page is rendered,
  // after the module has loaded. The content policy permits just inline styles and data: images,
  // so any new script, font or remote picture would be blocked. Texts from the options must pass
  // through escapeHtml here.
  return `<!doctype html>
<html lang="zh-CN">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; img-src data:; base-uri 'none'; form-action 'none'">
<title>${SPLASH_TITLE}</title>
<style>${STYLE}</style>
</head>
<body${compact ? ' class="compact"' : ''}>
<a class="close" href="${SPLASH_SCHEME}quit" title="退出客户端" aria-label="退出客户端" draggable="false"></a>
<main aria-labelledby="caption">
<div class="brand">${brand}<h1 id="caption">实盘客户端</h1></div>
${error ? '' : '<div class="dots" role="status" aria-label="客户端启动中"><i></i><i></i><i></i></div>'}
${error ? `<p class="message" role="alert" tabindex="0">${escapeHtml(error)}</p>` : ''}
${notice ? `<p class="${buttons.length ? 'message' : 'hint'}" role="status" aria-live="polite">${escapeHtml(notice)}</p>` : ''}
${buttons.length ? `<div class="buttons" role="group" aria-label="启动操作">${buttons.map(renderButton).join('')}</div>` : ''}
</main>
</body>
</html>`
}

/**
 * Relies on the caller having filtered the action; only the label is escaped here.
 */
function renderButton({ action, label, primary }: SplashButton): string {
  // Just changes the colours; it neither sets the focus nor reorders the buttons.
  const look = primary ? ' class="primary"' : ''
  return `<a${look} href="${SPLASH_SCHEME}${action}" draggable="false">${escapeHtml(label)}</a>`
}

// The page is self-contained, so it carries the few values of the client's palette that it needs.
const STYLE = `
:root {
  color-scheme: dark;
  --surface: #18181b; --wash: rgba(255,255,255,.05); --line: rgba(255,255,255,.14); --line-strong: rgba(255,255,255,.36);
  --text-1: #e6e6ea; --text-2: #b2b2bc; --text-3: #93939e;
  --ink: #e6e6ea; --on-ink: #101013; --ink-hover: #cbcbd2; --accent: #7aa2ff;
}
@media (prefers-color-scheme: light) {
  :root {
    color-scheme: light;
    --surface: #fff; --wash: rgba(10,10,30,.04); --line: rgba(0,0,0,.16); --line-strong: rgba(0,0,0,.44);
    --text-1: #0a0a0a; --text-2: #52525c; --text-3: #686872;
    --ink: #2a2a30; --on-ink: #fff; --ink-hover: #000; --accent: #2a5bd7;
  }
  .brand img { filter: invert(1); }
}
* { box-sizing: border-box; margin: 0; }
html, body { height: 100%; overflow: hidden; }
body {
  -webkit-app-region: drag; user-select: none; cursor: default;
  background: var(--surface); color: var(--text-2); border: 1px solid var(--line);
  font: 13px/20px "Segoe UI", -apple-system, "PingFang SC", "Microsoft YaHei UI", "Noto Sans CJK SC", sans-serif;
}
a { -webkit-app-region: no-drag; color: inherit; text-decoration: none; cursor: pointer; }
:focus-visible { outline: 2px solid var(--accent); outline-offset: 2px; }
main { height: 100%; display: flex; flex-direction: column; align-items: center; justify-content: center; gap: 24px; }
.brand { display: flex; align-items: center; gap: 12px; }
.brand img { display: block; }
.name { color: var(--text-1); font-size: 20px; line-height: 28px; font-weight: 600; }
h1 { padding-left: 12px; border-left: 1px solid var(--line); color: var(--text-3); font-size: 12px; line-height: 16px; font-weight: 400; }
.dots { display: flex; gap: 8px; }
.dots i { width: 6px; height: 6px; border-radius: 50%; background: var(--text-2); opacity: .3; animation: breathe 1.5s ease-in-out infinite; }
.dots i:nth-child(2) { animation-delay: .2s; }
.dots i:nth-child(3) { animation-delay: .4s; }
@keyframes breathe { 40% { opacity: 1; } 80% { opacity: .3; } }
@media (prefers-reduced-motion: reduce) { .dots i { animation: none; opacity: .6; } }
.hint { position: absolute; bottom: 16px; left: 16px; right: 16px; text-align: center; color: var(--text-3); font-size: 12px; line-height: 16px; }
.close { position: absolute; top: 8px; right: 8px; width: 28px; height: 28px; border-radius: 6px; color: var(--text-3); }
.close:hover { background: var(--wash); color: var(--text-1); }
.close::before, .close::after { content: ""; position: absolute; left: 8px; top: 13.5px; width: 12px; height: 1px; background: currentColor; transform: rotate(45deg); }
.close::after { transform: rotate(-45deg); }
.compact main { align-items: stretch; justify-content: flex-end; gap: 12px; padding: 12px 16px 16px; }
.compact .brand { position: absolute; top: 12px; left: 16px; gap: 8px; }
.compact .brand img { width: 96px; height: 24px; }
.compact .name { font-size: 14px; line-height: 24px; }
.compact h1 { padding-left: 8px; }
.compact .dots { position: absolute; top: 21px; right: 48px; gap: 4px; }
.compact .dots i { width: 4px; height: 4px; }
.message {
  -webkit-app-region: no-drag; user-select: text; cursor: text;
  flex: 1; margin-top: 36px; overflow-y: auto; white-space: pre-wrap; overflow-wrap: anywhere; color: var(--text-1);
}
.buttons { display: flex; justify-content: flex-end; gap: 8px; }
.buttons a {
  height: 28px; padding: 0 12px; border: 1px solid var(--line); border-radius: 6px;
  background: var(--wash); color: var(--text-1); line-height: 26px; white-space: nowrap;
}
.buttons a:hover { border-color: var(--line-strong); }
.buttons a.primary { border-color: transparent; background: var(--ink); color: var(--on-ink); font-weight: 600; }
.buttons a.primary:hover { background: var(--ink-hover); }
`
