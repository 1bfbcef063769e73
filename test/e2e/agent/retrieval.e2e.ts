/*
 * Checks which stored passages the app picks for a question. The tests write meetings straight
 * into the store in the user data folder and close it before the launch; the questions then go
 * through the panel. The choice is read from the context that the service receives, or from the
 * source shown under an answer.
 */
import { execFileSync } from 'node:child_process'
import fs from 'node:fs'
import path from 'node:path'
import { createTextEmbedder } from '../../../src/main/models/embedding/embedText.ts'
import { MODEL_LAYOUT } from '../../../src/main/models/layout.ts'
import { openMeetingStoreDb } from '../../../src/main/store/meetingStoreDb.ts'
import { addDays, startOfWeekMonday } from '../../../src/shared/localDays.ts'
import { formatDate } from '../../../src/shared/meetings/meetingDate.ts'
import { aMeeting, aSegment, aSpeaker } from '../../support/builders.ts'
import {
  generatedModelsDir,
  writeGeneratedPins,
} from '../../support/generatedModels/modelsFolder.ts'
import { createSourceWorkers } from '../../support/shell/sourceWorkers.ts'
import { signIn } from '../support/signIn.ts'
import { expect, test } from '../support/test.ts'
import { agentPanel, roundsSeenBy } from './panel.ts'

test('a question gets the passage of a lecture, the meeting of yesterday and the newest of a series', async ({
  page,
  kelo,
  backend,
}) => {
  const daysAgo = (days: number) => formatDate(addDays(new Date(), -days))
  const meeting = (id: string, title: string, days: number, text: string) =>
    aMeeting({ id, title, project: id, date: daysAgo(days), segments: [aSegment({ text })] })
  // About 75,000 characters stand on either side of the one useful sentence, so the passage has to
  // be found deep inside the lecture. The filler also repeats «решили», a word of the second
  // question.
  const filler = 'Потом решили обсудить разное. '.repeat(2500)
  const index = openMeetingStoreDb({ dbDir: kelo.userData })
  index.add(meeting('lecture', 'Лекция', 40, `${filler}Сервер стоит семь рублей. ${filler}`))
  index.add(meeting('yesterday', 'Созвон', 1, 'Берём второй вариант.'))
  // Makes 120 meetings, from 2 to 121 days old, whose texts differ only in the number.
  for (let day = 2; day < 122; day += 1) {
    index.add({ ...meeting(`d${day}`, 'Стендап', day, `Решили задачу ${day}`), project: 'Дни' })
  }
  index.close()

  const app = await kelo.launch()
  await signIn(page, app, backend.addAccount({ hasCloudConsent: true }))
  const panel = agentPanel(page)
  await panel.open()
  for (const question of ['Сколько стоит сервер?', 'Что решили вчера?', 'О чём был стендап?']) {
    await panel.ask(question)
    await expect(panel.last).toContainText(`Ответ на вопрос «${question}».`)
  }

  const [lecture, yesterday, daily] = roundsSeenBy(backend).map(({ context }) => context)
  expect(lecture).toContain('Сервер стоит семь рублей.')
  expect(yesterday).toContain('Берём второй вариант.')
  expect(yesterday).toContain('Решили задачу')
  // The newline keeps «задачу 2» from matching «задачу 20». The newest meeting has to be there,
  // and the oldest, 121, must not.
  expect(daily).toContain('Решили задачу 2\n')
  expect(daily).not.toContain('Решили задачу 121')
})

test('an answer for which the service names no source stands over the passage that fits the question', async ({
  page,
  kelo,
  backend,
}) => {
  const anna = { speakers: [aSpeaker({ name: 'Анна' })] }
  // A turn's position becomes its time, so the third turn is at 00:02. One digit is filled in,
  // which allows ten turns at most.
  const turns = (...texts: string[]) =>
    texts.map((text, at) => aSegment({ id: `g${at}`, tc: `00:0${at}`, text }))
  const opening = ['Привет, всем слышно?', 'Да, слышно.']
  // Gives the latest Thursday before today. On a Friday, four days back is Monday of the same
  // week, which leads to yesterday; on a Thursday it is Sunday, which leads to the Thursday a week
  // ago.
  const thursday = formatDate(addDays(startOfWeekMonday(addDays(new Date(), -4)), 3))
  const index = openMeetingStoreDb({ dbDir: kelo.userData })
  for (const meeting of [
    { title: 'Созвон', ...anna, segments: turns(...opening, 'подробности '.repeat(20)) },
    { title: 'Офис', segments: turns(...opening, 'Аренда стоит сорок тысяч.') },
    { title: 'Логотип', date: thursday, segments: turns('Привет.', 'Берём второй вариант.') },
    { title: 'Сроки', segments: turns('Что обсуждали в четверг, сдаём в четверг.') },
    { title: 'Встреча с юристом', segments: turns(...opening, 'Право переходит после оплаты.') },
  ]) {
    index.add(aMeeting({ id: meeting.title, ...meeting }))
  }
  index.close()

  const app = await kelo.launch()
  await signIn(page, app, backend.addAccount({ hasCloudConsent: true }))
  const panel = agentPanel(page)
  await panel.open()
  // Rent outweighs the speaker's name, as «Созвон» has Анна but no word on rent. «Обсуждали в
  // четверг» means the meeting held that day, even though «Сроки» contains those very words, while
  // «у нас в четверг» leads to what was said about Thursday. The lawyer is named just in a title,
  // and the source still points to the fitting turn.
  for (const [question, source] of [
    ['Что Анна говорила про аренду?', /^Офис · .+ · 00:02$/],
    ['Что обсуждали в четверг?', /^Логотип · .+ · 00:01$/],
    ['Что у нас в четверг?', /^Сроки · .+ · 00:00$/],
    ['Что обсуждали с юристом?', /^Встреча с юристом · .+ · 00:02$/],
  ] as const) {
    // The answer merely repeats the question and cites nothing, so the source on the page is the
    // app's own choice.
    backend.agent.reply({ answer: question, citation: [] })
    await panel.ask(question)
    await expect(panel.last.getByRole('button', { name: source })).toBeVisible()
  }
})

test('a first question is answered by words while the search model loads, and a later one by meaning', async ({
  page,
  kelo,
  backend,
}) => {
  const embedder = createTextEmbedder(createSourceWorkers())
  embedder.configureEmbedding(generatedModelsDir())
  const index = openMeetingStoreDb({ dbDir: kelo.userData, embedder })
  index.add(aMeeting({ id: 'said', segments: [aSegment({ text: 'Бюджетный комитет.' })] }))
  index.add(aMeeting({ id: 'meant', segments: [aSegment({ text: 'Деньги кончились.' })] }))
  // The vectors of both meetings are stored before the launch, so the app's model is needed just
  // for the question.
  await index.indexPendingVectors(2)
  index.close()
  embedder.dispose()

  // Whoever reads a pipe waits until somebody writes to it, as for a very slow disk.
  const { dir } = MODEL_LAYOUT.embedding
  const model = path.join(kelo.userData, 'models', dir)
  fs.cpSync(path.join(generatedModelsDir(), dir), model, { recursive: true })
  const tokenizer = path.join(model, 'tokenizer.json')
  const content = fs.readFileSync(tokenizer)
  fs.rmSync(tokenizer)
  execFileSync('mkfifo', [tokenizer])

  const KELO_MODELS_DIR = writeGeneratedPins(kelo.scratch('pins'))
  const app = await kelo.launch({ env: { KELO_MODELS_DIR } })
  await signIn(page, app, backend.addAccount({ hasCloudConsent: true }))
  const panel = agentPanel(page)
  await panel.open()
  async function contextOf(question: string) {
    await panel.ask(question)
    await expect(panel.last).toContainText(`Ответ на вопрос «${question}».`)
    return roundsSeenBy(backend).at(-1)?.context
  }
  // Found by the stem it shares with the question. The `s` flag lets the lookahead run across
  // lines to rule out «кончились» further on.
  expect(await contextOf('Что с бюджетом?')).toMatch(/комитет(?!.*кончились)/s)
  // Feeds the waiting reader and so lets the model finish loading. Opening a pipe for writing
  // waits for a reader in its turn.
  fs.writeFileSync(tokenizer, content)
  // Asks anew on each attempt, as nothing on the page tells when the model is ready. The expected
  // text shares no word with the question.
  await expect.poll(() => contextOf('Какой бюджет?')).toContain('Деньги кончились.')
})
