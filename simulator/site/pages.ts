/**
 * Holds the texts of the site's public pages. The protocols are wrapped into a complete HTML
 * document on request, while the guide is sent as Markdown just as it stands here.
 */
const PROTOCOLS: Record<string, { title: string; paragraphs: string[] }> = {
  useragreement: {
    title: '用户协议',
    paragraphs: [
      '欢迎使用 Corvane。使用本产品前，请仔细阅读并同意本协议。',
      '本产品提供期货交易辅助和投资研究工具，不构成投资建议；交易决定及其结果由您自行承担。',
      '请妥善保管您的账号和密码，不要与他人共用。',
    ],
  },
  privacypolicy: {
    title: '隐私政策',
    paragraphs: [
      '我们只收集提供服务所必需的信息：手机号、登录状态和您主动填写的资料。',
      '期货账号的密码和交易数据只保存在您的电脑上，不会上传。',
      '您可以随时退出登录并清除本机保存的数据。',
    ],
  },
}

export function protocolPage(name: string): string | undefined {
  const protocol = PROTOCOLS[name]
  if (!protocol) return undefined
  // The texts go into the markup unescaped, so they must be written as valid HTML.
  const paragraphs = protocol.paragraphs.map((text) => `<p>${text}</p>`).join('')
  return `<!doctype html><html lang="zh-CN"><meta charset="utf-8"><title>${protocol.title}</title><h1>${protocol.title}</h1>${paragraphs}</html>`
}

export const LIVE_CLI_GUIDE = `# 实盘 CLI 接入指引

1. 先运行 \`velko-live-trading --version\` 和 \`velko-live-trading agent-guide\`。
2. 只做只读核验：读取账户、持仓和订单。
3. 任何真实交易都先预演，再由用户确认。
`
