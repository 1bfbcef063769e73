import { openMeetingStoreDb } from '../../../src/main/store/meetingStoreDb.ts'
import { addDays } from '../../../src/shared/localDays.ts'
import { formatDate } from '../../../src/shared/meetings/meetingDate.ts'
import { aMeeting, aSegment, aSpeaker } from '../../support/builders.ts'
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
  const filler = 'Потом решили обсудить разное. '.repeat(2500)
  const index = openMeetingStoreDb({ dbDir: kelo.userData })
  index.add(meeting('lecture', 'Лекция', 40, `${filler}Сервер стоит семь рублей. ${filler}`))
  index.add(meeting('yesterday', 'Созвон', 1, 'Берём второй вариант.'))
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
  expect(daily).toContain('Решили задачу 2\n')
  expect(daily).not.toContain('Решили задачу 121')
})

test('an answer for which the service names no source stands over the meeting that matched', async ({
  page,
  kelo,
  backend,
}) => {
  const anna = { speakers: [aSpeaker({ name: 'Анна' })] }
  const turns = ['раз', 'два', 'три'].map((text, at) =>
    aSegment({ id: `g${at}`, tc: `00:0${at}`, text: `${text} ${'подробности '.repeat(20)}` }),
  )
  const index = openMeetingStoreDb({ dbDir: kelo.userData })
  index.add(aMeeting({ id: 'long', title: 'Созвон', ...anna, segments: turns }))
  const rent = aSegment({ tc: '00:07', text: 'Аренда стоит сорок тысяч.' })
  index.add(aMeeting({ id: 'rent', title: 'Офис', segments: [rent] }))
  index.close()

  const app = await kelo.launch()
  await signIn(page, app, backend.addAccount({ hasCloudConsent: true }))
  const panel = agentPanel(page)
  await panel.open()
  backend.agent.reply({ answer: 'Сорок тысяч.', citation: [] })
  await panel.ask('Что Анна говорила про аренду?')
  await expect(panel.last.getByRole('button', { name: /^Офис · .+ · 00:07$/ })).toBeVisible()
})
