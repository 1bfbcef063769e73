/*
 * Draws a button that opens a popup where tags can be searched and toggled. The owner holds the
 * selection and receives the whole new list after a toggle, so the check marks follow what the
 * owner passes back. Escape and a click on the backdrop close the popup by the same path.
 */
import { classNames, Icon } from '@kelo/ui'
import { useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useEscape } from '../overlay/dismissal.ts'
import { useHangBelow } from '../overlay/useHangBelow.ts'
import { hasTag, tagsMatching, withToggledTag } from './tagRules.ts'

interface TagFilterProps {
  allTags: readonly string[]
  selected: readonly string[]
  onChange: (selected: string[]) => void
}

interface PopupProps extends TagFilterProps {
  search: string
  onSearch: (text: string) => void
  onClose: () => void
}

function Popup({ allTags, selected, onChange, search, onSearch, onClose }: PopupProps) {
  const { t } = useTranslation('tagFilter')
  const popup = useRef<HTMLDivElement>(null)
  const searchInput = useRef<HTMLInputElement>(null)
  useHangBelow(popup, { gap: 6, align: 'end' })
  // Runs once per opening, since the popup is mounted only while open. Run after each render, it
  // would pull the focus away from a row that was just toggled.
  useEffect(() => searchInput.current?.focus(), [])
  useEscape(onClose)

  function clear() {
    onChange([])
    // The clear button goes away with the last selected tag, and the focus on it would be lost.
    searchInput.current?.focus()
  }

  // The search narrows only what is listed: a selected tag that it hides stays selected and is
  // kept by the next toggle.
  const listed = tagsMatching(allTags, search)
  return (
    <div ref={popup} className="tag-filter-pop">
      <input
        ref={searchInput}
        className="tag-filter-search input"
        aria-label={t('searchPlaceholder')}
        placeholder={t('searchPlaceholder')}
        value={search}
        onChange={(event) => onSearch(event.target.value)}
      />
      <div className="tag-filter-list">
        {listed.length === 0 && <div className="tag-filter-empty">{t('empty')}</div>}
        {listed.map((tag) => {
          const on = hasTag(selected, tag)
          return (
            <button
              key={tag}
              type="button"
              className={classNames('tag-filter-item', on && 'on')}
              aria-pressed={on}
              onClick={() => onChange(withToggledTag(selected, tag))}
            >
              <span className="tag-filter-check">
                {on && <Icon name="check" size={13} stroke={2.25} />}
              </span>
              <span className="ellipsis">{tag}</span>
            </button>
          )
        })}
      </div>
      {selected.length > 0 && (
        <button type="button" className="tag-filter-clear" onClick={clear}>
          {t('clear')}
        </button>
      )}
    </div>
  )
}

/** A searchable choice of any number of tags. */
export function TagFilter(props: TagFilterProps) {
  const { t } = useTranslation('tagFilter')
  const trigger = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState(false)
  // Kept here and not in the popup, which is unmounted on closing, so the text is still there at
  // the next opening.
  const [search, setSearch] = useState('')
  // Counts the selection itself, including tags that the search hides or that `allTags` does not
  // hold.
  const count = props.selected.length

  function close() {
    setOpen(false)
    // The focused element may vanish with the popup, so the focus goes back to the button that
    // opened it.
    trigger.current?.focus()
  }

  return (
    <div className="tag-filter">
      <button
        ref={trigger}
        type="button"
        className={classNames('search-proj', count > 0 && 'on')}
        aria-label={t('filterAria')}
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        <Icon name="tag" size={15} />
        {t('label')}
        {count > 0 && <span className="tag-filter-count">{count}</span>}
        <Icon name="chevronDown" size={14} />
      </button>
      {open && (
        <>
          <div className="menu-backdrop" aria-hidden="true" onClick={close} />
          <Popup {...props} search={search} onSearch={setSearch} onClose={close} />
        </>
      )}
    </div>
  )
}
