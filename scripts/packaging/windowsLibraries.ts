// Windows looks for what a native file imports beside that file and in itself. What lies in neither
// is noticed only on a user's machine, since a build machine has Microsoft's C++ runtime installed.

import fs from 'node:fs'
import path from 'node:path'
import { type Log, Refusal } from '../lib/pipelineStep.ts'
import { ROOT } from '../lib/project.ts'
import { detectBinaryTarget, isPe, readHead } from './binaryHeader.ts'
import { onnxBinding } from './platformPackages.ts'

const NATIVE_FILE = /\.(dll|exe|node)$/i

const PART_OF_WINDOWS = new Set(
  `advapi32 avicap32 avrt bcrypt cfgmgr32 comctl32 comdlg32 crypt32 d3d11 d3d12 d3d9 dbghelp dnsapi dwmapi
  dwrite dxgi dxva2 gdi32 gdiplus imm32 iphlpapi kernel32 mf mfplat mfreadwrite mfuuid msimg32 msvcrt ncrypt
  netapi32 normaliz ntdll ole32 oleaut32 opengl32 powrprof propsys psapi rpcrt4 secur32 setupapi shcore
  shell32 shlwapi ucrtbase user32 userenv usp10 uxtheme version windowscodecs winhttp winmm winspool.drv
  wintrust wldap32 ws2_32 wsock32 wtsapi32`.split(/\s+/),
)

const isPartOfWindows = (library: string) =>
  /^(api|ext)-ms-/.test(library) || PART_OF_WINDOWS.has(library.replace(/\.dll$/, ''))

/** The libraries without which Windows does not load this file, in lower case. */
function readImports(file: string): string[] {
  const bytes = fs.readFileSync(file)
  if (!isPe(bytes)) return []

  const header = bytes.readUInt32LE(0x3c)
  const optionalHeader = header + 24
  const is64Bit = bytes.readUInt16LE(optionalHeader) === 0x20b
  const importTable = bytes.readUInt32LE(optionalHeader + (is64Bit ? 112 : 96) + 8)
  if (importTable === 0) return []

  const sectionTable = optionalHeader + bytes.readUInt16LE(header + 20)
  const sections = Array.from({ length: bytes.readUInt16LE(header + 6) }, (_, index) => {
    const section = sectionTable + index * 40
    const [size, address, , start] = [8, 12, 16, 20].map((at) => bytes.readUInt32LE(section + at))
    return { size: size ?? 0, address: address ?? 0, start: start ?? 0 }
  })
  /** Where in the file lies what will be at this address in memory. */
  function positionOf(address: number): number {
    const section = sections.find((it) => address >= it.address && address < it.address + it.size)
    if (!section) throw new Error(`${file}: its import table points nowhere`)
    return address - section.address + section.start
  }

  const names: string[] = []
  for (let entry = positionOf(importTable); ; entry += 20) {
    const address = bytes.readUInt32LE(entry + 12)
    if (address === 0) return names
    const start = positionOf(address)
    names.push(bytes.toString('latin1', start, bytes.indexOf(0, start)).toLowerCase())
  }
}

const isForX64 = (file: string) => detectBinaryTarget(readHead(file)) === 'win32/x64'

/** What the native files of this folder import, and Windows would not find or could not load. */
export function missingLibraries(folder: string): string[] {
  const files = fs.readdirSync(folder).filter((name) => NATIVE_FILE.test(name))
  const loadable = files.filter((name) => isForX64(path.join(folder, name)))
  const present = new Set(loadable.map((name) => name.toLowerCase()))
  const imported = new Set(files.flatMap((name) => readImports(path.join(folder, name))))
  return [...imported].filter((name) => !present.has(name) && !isPartOfWindows(name)).sort()
}

/** Gives ONNX Runtime the C++ runtime that this machine's redistributable has installed. */
export function addCppRuntime(
  { say }: Log,
  folder = path.dirname(path.join(ROOT, 'node_modules', onnxBinding('win32', 'x64'))),
  installed = path.join(process.env.SystemRoot ?? '', 'System32'),
): void {
  // A library that was added may import another.
  for (let missing = missingLibraries(folder); missing.length > 0; ) {
    for (const name of missing) {
      const source = path.join(installed, name)
      if (!fs.existsSync(source) || !isForX64(source)) {
        throw new Refusal(`no x64 library at ${source} — install the Visual C++ redistributable`)
      }
      fs.copyFileSync(source, path.join(folder, name))
      say(`took ${name} from ${installed}`)
    }
    missing = missingLibraries(folder)
  }
}
