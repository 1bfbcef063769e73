/** For the `catch` of a request whose failure the user is not shown. */
export function logFailure(operation: string): (error: unknown) => void {
  return (error) => console.error(`Kelo: ${operation} failed`, error)
}

/** For the `catch` of a request whose caller shows the failure. */
export function logAndRethrow(operation: string): (error: unknown) => never {
  return (error) => {
    logFailure(operation)(error)
    throw error
  }
}
