import fs from 'node:fs'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { testBackend } from '../../../test/support/backend/testBackend.ts'
import { aMeeting } from '../../../test/support/builders.ts'
import { testFacade, testInstallation } from '../../../test/support/facade/testFacade.ts'
import { writeGeneratedPins } from '../../../test/support/generatedModels/modelsFolder.ts'
import { trustedModelHost } from '../../../test/support/modelHost/localModels.ts'

test('building the facade starts no worker, sends nothing and writes no setting', async () => {
  const fetched = vi.spyOn(globalThis, 'fetch')
  const { kelo, api, workers, settings } = testFacade()

  await kelo.models.startedUp

  expect(await api.getModelStatus()).toMatchObject({ state: 'ready' })
  expect([workers.started, fetched.mock.calls, await api.listMeetings()]).toEqual([[], [], []])
  expect(settings.read()).toEqual({})
})

test('a start removes an audio-only meeting whose audio never arrived', async () => {
  const installation = testInstallation()
  await installation.seed(aMeeting({ transcriptStatus: 'none', segments: [] }))

  await expect.poll(installation.launch().api.listMeetings).toEqual([])
})

test('a failed download is counted, and the models of a later one are used at once', async () => {
  const [host, backend] = await Promise.all([trustedModelHost(), testBackend()])
  const installation = testInstallation()
  const pinsFile = path.join(writeGeneratedPins(installation.scratch('pins')), 'pins.json')
  const onModelProgress = vi.fn()
  const { kelo, api, aStop } = installation.launch({
    config: { backendBaseUrl: backend.url, models: { modelsBase: host.url, pinsFile } },
    deps: { onModelProgress },
  })

  host.setFault('encoder.int8.onnx', { kind: 'status', status: 404 }, 1)
  expect(await api.startModelDownload()).toMatchObject({ state: 'error' })
  await kelo.analytics.shutdown(30_000)
  expect(backend.events()).toMatchObject([{ name: 'model_download_failed' }])

  const status = await api.startModelDownload()
  expect(status).toMatchObject({ state: 'ready', embedding: { state: 'ready' } })
  expect(onModelProgress).toHaveBeenLastCalledWith(status)
  expect((await api.transcribe(aStop())).segments[0]?.text).toMatch(/бюджет/)
})

test('recognition applies the corrections list that it is given', async () => {
  const installation = testInstallation()
  const correctionCsv = installation.scratch('corrections.csv')
  fs.writeFileSync(correctionCsv, 'Release; релиз\n')
  const { api, aStop } = installation.launch({ config: { correctionCsv } })

  expect(JSON.stringify((await api.transcribe(aStop())).segments)).toContain('Release')
})
