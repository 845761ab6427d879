/** The data that the first registration step passes to the second. */
export interface RegisterData {
  phoneNumber: string
  /** Without its "+". */
  countryCode: string
  verifyCode: string
}
