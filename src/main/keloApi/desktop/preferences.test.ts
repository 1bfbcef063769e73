import fs from 'node:fs'
import { expect, test, vi } from 'vitest'
import { testFacade, testInstallation } from '../../../../test/support/facade/testFacade.ts'

test('each flag starts false and has a setter of its own', async () => {
  const { api } = testFacade()
  const setters = {
    openAtLogin: api.setOpenAtLogin,
    onboardingDone: api.setOnboardingDone,
    authSkipped: api.setAuthSkipped,
    demoOpened: api.setDemoOpened,
    agentAsked: api.setAgentAsked,
    checklistClosed: api.setChecklistClosed,
    recordMarked: api.setRecordMarked,
    calendarMarked: api.setCalendarMarked,
    firstStepsAutoShown: api.setFirstStepsAutoShown,
  }
  const defaults = await api.getSettings()

  for (const [flag, set] of Object.entries(setters)) {
    expect(defaults).toHaveProperty(flag, false)
    await set(true)
    expect(await api.getSettings()).toEqual({ ...defaults, [flag]: true })
    await set(false)
  }
  await api.setOnboardingDone(true)
  await api.relaunchForOnboarding()
  expect(await api.getSettings()).toEqual({ ...defaults, analyticsEnabled: true })
})

test('audio-only meetings outlive a change of folder, and starts without that folder', async () => {
  const installation = testInstallation()
  const { api, kelo, user, aStop, scratch } = installation.launch()
  const storageDir = scratch('drive')
  await api.saveRecordingAudioOnly(aStop())

  expect(await api.chooseStorageDir()).toBeNull()
  user.willAnswer('pickFolder', storageDir)
  vi.spyOn(installation.settings, 'patch').mockImplementationOnce(() => {
    throw new Error('the disk is full')
  })
  await expect(api.chooseStorageDir()).rejects.toThrow('full')
  expect(await api.getSettings()).toMatchObject({ storageDir: installation.meetingsDir })
  user.willAnswer('pickFolder', storageDir)
  expect(await api.chooseStorageDir()).toBe(storageDir)
  const { id } = await api.saveRecordingAudioOnly(aStop())
  expect(kelo.audioPath(id)).toContain(storageDir)
  await kelo.close()

  for (const isUnplugged of [false, true, false, false]) {
    if (isUnplugged) fs.rmSync(storageDir, { recursive: true })
    const next = installation.launch()
    expect(await next.api.getSettings()).toMatchObject({ storageDir })
    // A deletion waits for the disk, so the start-up cleanup has had its turn by the end of this.
    await next.api.deleteMeeting((await next.api.addNote(next.aNote())).id)
    expect(await next.api.listMeetings()).toHaveLength(2)
    await next.kelo.close()
  }
})

test('the meetings folder opens in the file manager, or the call says why not', async () => {
  const { api, user, meetingsDir } = testFacade()

  await api.revealStorage()
  user.change({ failing: ['openFolder'] })

  await expect(api.revealStorage()).rejects.toThrow(
    /^Kelo: failed to open storage folder: the system/,
  )
  expect(user.seen().openedFolders).toEqual([meetingsDir])
})
