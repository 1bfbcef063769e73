/** Whether the system's secret store works now. One that cannot even answer will not encrypt. */
export function canEncrypt(secrets: { isAvailable(): boolean }): boolean {
  try {
    return secrets.isAvailable()
  } catch {
    return false
  }
}
