/**
 * Builds the access lines of the broker table, whose trade and market fronts share a host and
 * differ in port. A line is the default only when the last argument says so; a broker may have
 * lines without a default, or no lines. The order of brokers and lines matters, because the demo
 * accounts pick a broker by its index and take its first line.
 */
const line = (id: number, isp: string, siteLabel: string, host: string, isDefault = false) => ({
  id,
  isp,
  siteLabel,
  isDefault,
  tradeFront: `tcp://${host}:41205`,
  marketFront: `tcp://${host}:41213`,
})

/** The futures companies that the account form offers, with their access lines. */
export const BROKERS = [
  {
    brokerCode: 'DONGGANG',
    companyName: '东港期货',
    brokerId: '6090',
    defaultProductInfo: 'vko_corvane_1.0',
    servers: [
      line(11, 'telecom', '上海张江', '180.0.2.11', true),
      line(12, 'unicom', '上海金桥', '112.0.2.12'),
      line(13, 'mobile', '大连', '111.0.2.13'),
    ],
  },
  {
    brokerCode: 'HAIYUE',
    companyName: '海岳期货',
    brokerId: '8070',
    defaultProductInfo: '',
    servers: [line(21, 'telecom', '深圳南方中心', '183.0.2.21'), line(22, 'unicom', '郑州', '123.0.2.22')],
  },
  {
    brokerCode: 'ZHONGHE',
    companyName: '中禾期货',
    brokerId: '4500',
    defaultProductInfo: 'vko_corvane_1.0',
    servers: [line(31, 'telecom', '北京亦庄', '106.0.2.31', true)],
  },
  {
    brokerCode: 'SIMULATION',
    companyName: '期货仿真交易',
    brokerId: '9999',
    defaultProductInfo: 'simnow_client_test',
    servers: [line(41, 'telecom', '仿真第一组', '180.0.2.41', true), line(42, 'unicom', '仿真第二组', '180.0.2.42')],
  },
  { brokerCode: 'LINHAI', companyName: '临海期货', brokerId: '5110', defaultProductInfo: '', servers: [] },
]
