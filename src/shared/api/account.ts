export interface AccountBridge {
  /** Confirms the address of the signed-in account with the six digits from the e-mail. */
  verifyEmailCode(code: string): Promise<void>
  /** Whether there is a session, live or stored, even if the service cannot be reached now. */
  hasSession(): Promise<boolean>
}
