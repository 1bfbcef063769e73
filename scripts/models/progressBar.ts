const WIDTH = 24
const megabytes = (bytes: number) => Math.round(bytes / 1e6)

/**
 * Redraws one line in a terminal, and adds a line now and then to a log; nothing before the first
 * byte. Its timer is also what keeps a script alive while the downloader waits to retry.
 */
export function startProgressBar(label: string) {
  const out = process.stdout
  let line: string | undefined
  const draw = () => line && out.write(out.isTTY ? `\r${line}` : `${line}\n`)
  const timer = setInterval(draw, out.isTTY ? 100 : 5000)

  return {
    update(done: number, total: number) {
      const bar = '█'.repeat(Math.floor(WIDTH * Math.min(1, done / total))).padEnd(WIDTH, '░')
      line = `${label} ${bar} ${megabytes(done)} of ${megabytes(total)} MB`
    },
    stop() {
      clearInterval(timer)
      draw()
      if (line && out.isTTY) out.write('\n')
    },
  }
}
