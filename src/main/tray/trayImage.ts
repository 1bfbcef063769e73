/*
 * Chooses the tray's picture by two independent facts: the menu shape gives the drawing, the
 * platform and its taskbar give the colour. The result pairs a normal picture with its double-size
 * one.
 */
import type { Machine } from '../shell/desktop.ts'
import type { TrayImage } from '../shell/systemTray.ts'
import * as icons from './trayIcon.ts'
import type { MenuShape } from './trayMenu.ts'

export const TRAY_IMAGES = {
  white: {
    arch: { normal: icons.TRAY_ICON_IDLE_DATA_URL, double: icons.TRAY_ICON_IDLE_2X_DATA_URL },
    cassette: {
      normal: icons.TRAY_ICON_RECORDING_DATA_URL,
      double: icons.TRAY_ICON_RECORDING_2X_DATA_URL,
    },
  },
  black: {
    arch: {
      normal: icons.TRAY_ICON_IDLE_BLACK_DATA_URL,
      double: icons.TRAY_ICON_IDLE_BLACK_2X_DATA_URL,
    },
    cassette: {
      normal: icons.TRAY_ICON_RECORDING_BLACK_DATA_URL,
      double: icons.TRAY_ICON_RECORDING_BLACK_2X_DATA_URL,
    },
  },
}

/** macOS tints the image itself; Windows draws it as it is, on a light or a dark taskbar. */
export function trayImageFor(
  shape: MenuShape,
  machine: Pick<Machine, 'platform' | 'hasDarkTaskbar'>,
): TrayImage {
  // The order of the operands matters: the taskbar is asked about on Windows alone.
  const colour = machine.platform === 'win32' && !machine.hasDarkTaskbar() ? 'black' : 'white'
  // Paused and recording share the cassette; on Windows with a light taskbar, 'paused' gives
  // `black.cassette`.
  return TRAY_IMAGES[colour][shape === 'idle' ? 'arch' : 'cassette']
}
