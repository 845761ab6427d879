/** The chat apps that can be connected, in display order. */
export const IM_PROVIDERS = ['feishu', 'dingtalk', 'weixin'] as const

export type ImProvider = (typeof IM_PROVIDERS)[number]
