/*
 * Shows the summary editor next to a read-only viewer, both given the content of one owner. The
 * editor hands its text to the owner when it loses focus, and asks the owner whether to commit on
 * unmount. A new key from the owner makes React replace the editor and not update it.
 */
import { SummaryEditor } from '@kelo/ui'
import { useOwner } from '../editorOwner.tsx'
import { report } from '../report.ts'
import { Specimen, sample } from '../specimen.tsx'

/**
 * Covers a heading, bold text, a link, nested tasks, a right-aligned table column and a quote. The
 * backticks are escaped because the text is itself a template literal.
 */
const RUSSIAN = `# Итоги встречи

Бюджет вырос на **12%**, подробности в [отчёте](https://example.com/q3).

### Задачи

- [x] Собрать цифры
- [ ] Обновить смету до пятницы
  - проверить \`rates.csv\`

| Статья | Сумма |
| --- | ---: |
| Подрядчики | 1 200 000 |

> Вернёмся к этому через неделю.`

const ENGLISH = `# Meeting summary

The budget grew by **12%**; see the [report](https://example.com/q3).

### Tasks

- [x] Collect the figures
- [ ] Update the estimate by Friday
  - check \`rates.csv\`

| Item | Amount |
| --- | ---: |
| Contractors | 1,200,000 |

> We come back to this in a week.`

export function Section() {
  const owner = useOwner({
    first: sample(RUSSIAN, ENGLISH),
    second: 'Another meeting',
    incoming: 'Written elsewhere',
  })

  return (
    <>
      <Specimen title="Editor" column>
        {owner.controls}
        <div className="card gallery-editor">
          <SummaryEditor
            key={owner.key}
            ariaLabel="Summary"
            value={owner.content}
            onBlurCommit={owner.save}
            shouldCommitOnUnmount={owner.isCurrent}
            onEscape={() => report('escape')}
          />
        </div>
      </Specimen>
      <Specimen title="Viewer" column>
        <SummaryEditor value={owner.content} editable={false} />
      </Specimen>
    </>
  )
}
