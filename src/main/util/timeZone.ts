/**
 * Has this process follow a change of the system's time zone. Node reads the zone once, and again
 * whenever this variable is touched.
 */
export function followTimeZone(): void {
  const { TZ } = process.env
  if (TZ === undefined) delete process.env.TZ
  else process.env.TZ = TZ
}
