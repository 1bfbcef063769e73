// A child process that adds, edits and moves meetings until it is killed. It prints a line of JSON
// for every change that the store has confirmed. Arguments: profile folder, recording, first step.

import fs from 'node:fs'
import path from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { openRealMeetingStore } from '../../../src/services/meetingFolder/realMeetingStore.ts'
import { aMeeting, aSegment } from '../builders.ts'

export interface Confirmed {
  change: 'add' | 'audio' | 'edit' | 'move'
  id: string
  /** Rises for ever. An edit makes it the segment's text, a move the project's name. */
  step: number
}

const [dbDir = '', recording = '', firstStep] = process.argv.slice(2)
const store = openRealMeetingStore({ dbDir, baseDir: path.join(dbDir, 'meetings') })
const confirm = (change: Confirmed) => fs.writeSync(1, `${JSON.stringify(change)}\n`)
const ids: string[] = []

for (let step = Number(firstStep); ; step += 1) {
  // Among the newest three, so that one meeting's changes pile up behind one another.
  const id = ids.at(-1 - Math.floor(Math.random() * 3))
  if (id === undefined || step % 8 === 0) {
    const segments = [aSegment({ text: '0' }), aSegment({ id: 'g2' })]
    const { id } = store.add(aMeeting({ id: `m${step}`, project: '0', segments }))
    confirm({ change: 'add', id, step })
    ids.push(id)
    void store.attachAudio(id, recording).then(() => confirm({ change: 'audio', id, step }))
  } else if (step % 2 === 0) {
    store.editSegment(id, 'g1', String(step))
    confirm({ change: 'edit', id, step })
  } else {
    store.setProject(id, String(step))
    confirm({ change: 'move', id, step })
  }
  await (step % 16 === 0 ? store.flush() : nextTurn())
}
