/** What the first step of a registration hands to the second. */
export interface RegisterData {
  phoneNumber: string
  /** Without its "+". */
  countryCode: string
  verifyCode: string
}
