/*
 * Supplies the wording of the library page, its creation form and its deletion dialog for either
 * kind of asset. `libraryTexts` picks the set by kind and builds it with the given translate
 * function, so callers read the same keys whichever library is shown. The factor set defines the
 * shape, and the strategy set has to match it.
 */
import type { Translate } from '@/renderer/research/foundation/i18n'
import type { ResearchAssetKind } from '@/renderer/research/foundation/records/assets'

/**
 * Each `t` call takes Simplified Chinese, Traditional Chinese and English, in this order. The
 * strings are resolved while the object is built, so a change of language shows only after the
 * function is called again.
 */
const factorTexts = (t: Translate) => ({
  title: t('因子库', '因子庫', 'Factor library'),
  subtitle: t(
    '集中管理公式与 Python 因子，并运行完整因子分析。',
    '集中管理公式與 Python 因子，並執行完整因子分析。',
    'Manage formula and Python factors and run full factor analysis.',
  ),
  filters: t('筛选因子', '篩選因子', 'Filter factors'),
  searchLabel: t(
    '搜索因子名称、代码或描述',
    '搜尋因子名稱、程式碼或描述',
    'Search factor names, code, or descriptions',
  ),
  searchPlaceholder: t(
    '搜索名称、代码／公式或描述',
    '搜尋名稱、程式碼／公式或描述',
    'Search names, code/formulas, or descriptions',
  ),
  cards: t('因子卡片列表', '因子卡片清單', 'Factor cards'),
  searching: t('正在搜索因子…', '正在搜尋因子…', 'Searching factors…'),
  loading: t('正在加载因子…', '正在載入因子…', 'Loading factors…'),
  noMatch: t('没有匹配的因子', '找不到符合條件的因子', 'No matching factors'),
  empty: t('暂时还没有因子', '目前尚無因子', 'No factors yet'),
  emptyHint: t(
    '新建一个因子，开始编写和验证。',
    '新增因子以開始編寫與驗證。',
    'Create a factor to start writing and validating code.',
  ),
  createTitle: t('新建因子', '新增因子', 'New factor'),
  createHint: t(
    '选择市场和源码类型，因子会立即保存到你的因子库。',
    '選擇市場與原始碼類型，因子會立即儲存至因子庫。',
    'Choose a market and source type. The factor will be saved to your library immediately.',
  ),
  marketGroup: t('市场', '市場', 'Market'),
  name: t('因子名称', '因子名稱', 'Factor name'),
  namePlaceholder: t('例如：五日动量', '例如：五日動量', 'For example: 5-day momentum'),
  nameMissing: t('请输入因子名称', '請輸入因子名稱', 'Enter a factor name'),
  description: t('因子描述', '因子描述', 'Factor description'),
  submit: t('确认创建', '確認建立', 'Create factor'),
  // A function because the wording depends on the new factor: one without valid source gets a
  // message that asks the user to write and validate it.
  created: (isValid: boolean) =>
    isValid
      ? t('因子已创建', '因子已建立', 'Factor created')
      : t(
          '空因子已创建，请编写并验证源码',
          '空白因子已建立，請編寫並驗證原始碼',
          'Empty factor created. Add source and validate it.',
        ),
  deleteTitle: t('删除这个因子？', '刪除此因子？', 'Delete this factor?'),
  // The title goes into the sentence unchanged, inside the quotation marks of each language.
  deleteText: (title: string) =>
    t(
      `“${title}”将从因子库移除，历史分析仍保留。`,
      `「${title}」會從因子庫移除，歷史分析仍會保留。`,
      `“${title}” will be removed from the factor library. Analyses will remain.`,
    ),
  deleteConfirm: t('删除因子', '刪除因子', 'Delete factor'),
})

/**
 * Derived from the factor texts, so a key added there fails type checking until the strategy texts
 * have it too. A key that only strategies need cannot simply be added below, because the object
 * literal is checked against this type.
 */
export type LibraryTexts = ReturnType<typeof factorTexts>

/**
 * The declared return type keeps this set in step with the factor set, including the two entries
 * that are functions.
 */
const strategyTexts = (t: Translate): LibraryTexts => ({
  title: t('策略库', '策略庫', 'Strategy library'),
  subtitle: t(
    '编写 Python 交易策略，管理回测、版本与参数调优。',
    '編寫 Python 交易策略，管理回測、版本與參數調優。',
    'Write Python trading strategies and manage backtests, versions, and parameter tuning.',
  ),
  filters: t('筛选策略', '篩選策略', 'Filter strategies'),
  searchLabel: t(
    '搜索策略名称、描述或代码',
    '搜尋策略名稱、描述或程式碼',
    'Search strategy names, descriptions, or code',
  ),
  searchPlaceholder: t(
    '搜索策略名称、描述或代码',
    '搜尋策略名稱、描述或程式碼',
    'Search strategy names, descriptions, or code',
  ),
  cards: t('策略卡片列表', '策略卡片清單', 'Strategy cards'),
  searching: t('正在搜索策略…', '正在搜尋策略…', 'Searching strategies…'),
  loading: t('正在加载策略…', '正在載入策略…', 'Loading strategies…'),
  noMatch: t('没有匹配的策略', '找不到符合條件的策略', 'No matching strategies'),
  empty: t('暂时还没有策略', '目前尚無策略', 'No strategies yet'),
  emptyHint: t(
    '新建策略后即可编写 Python 源码并运行回测。',
    '新增策略後即可編寫 Python 原始碼並執行回測。',
    'Create a strategy to add Python source and run a backtest.',
  ),
  createTitle: t('新建策略', '新增策略', 'New strategy'),
  createHint: t(
    '选择市场并填写名称。策略会保存为空源码，完成代码校验后才能运行。',
    '選擇市場並輸入名稱。策略會以空原始碼儲存，完成程式碼驗證後才能執行。',
    'Choose a market and name. The strategy starts with empty source and can run after code validation.',
  ),
  marketGroup: t('策略市场', '策略市場', 'Strategy market'),
  name: t('策略名称', '策略名稱', 'Strategy name'),
  namePlaceholder: t('例如：趋势跟随', '例如：趨勢跟隨', 'For example: trend following'),
  nameMissing: t('请输入策略名称', '請輸入策略名稱', 'Enter a strategy name'),
  description: t('策略描述', '策略描述', 'Strategy description'),
  submit: t('创建策略', '建立策略', 'Create strategy'),
  // Ignores the validity that the shared type passes in, since a strategy gets the same message
  // either way. TypeScript accepts a function with fewer parameters here, so callers can pass
  // `isValid` for both kinds.
  created: () =>
    t(
      '策略已创建，请编写 Python 源码并完成校验。',
      '策略已建立，請編寫 Python 原始碼並完成驗證。',
      'Strategy created. Add Python source and validate it.',
    ),
  deleteTitle: t('删除这个策略？', '刪除此策略？', 'Delete this strategy?'),
  // `title` gets its string type from `LibraryTexts`.
  deleteText: (title) =>
    t(
      `“${title}”将从策略库移除，历史回测和版本仍会保留。`,
      `「${title}」會從策略庫移除，歷史回測與版本仍會保留。`,
      `“${title}” will be removed from the strategy library. Backtests and versions will remain.`,
    ),
  deleteConfirm: t('删除策略', '刪除策略', 'Delete strategy'),
})

/**
 * Any kind other than 'factor' gets the strategy texts. All strings are built on every call, so
 * call it where the language is tracked, as the creation form does inside a computed value, rather
 * than keeping the result.
 */
export const libraryTexts = (kind: ResearchAssetKind, t: Translate): LibraryTexts =>
  kind === 'factor' ? factorTexts(t) : strategyTexts(t)
