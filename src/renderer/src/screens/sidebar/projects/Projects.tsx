/*
 * Lists the projects with their meeting counts and decides which row, if any, has a menu, field or
 * dialog open. The names come from the meetings and the saved list, merged into one ordered map. A
 * single state value holds the busy row, so opening something in one row ends what was open in
 * another.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { happenedIn, usePageEvent } from '../../../components/overlay/dismissal.ts'
import { useAppState } from '../../../state/useApp.ts'
import type { SectionProps } from '../shape.ts'
import { NewProject } from './NewProject.tsx'
import { ProjectRow, type RowActivity } from './ProjectRow.tsx'
import { projectCounts } from './projectCounts.ts'
import './projects.css'

interface ProjectsProps extends SectionProps {
  /** The window has become too narrow for the menu, field or dialog that had the focus. */
  onInterrupted: () => void
}

/**
 * Menus are portaled out of the list, so being inside the region does not cover them; the mark
 * does.
 */
const inSidebarPopup = ({ target }: Event) =>
  target instanceof Element && target.closest('[data-sidebar-popup]') !== null

export function Projects({ shape, onInterrupted }: ProjectsProps) {
  const { t } = useTranslation('sidebar')
  const region = useRef<HTMLElement>(null)
  const meetings = useAppState((state) => state.meetings)
  const saved = useAppState((state) => state.projectsExtra)
  const counts = useMemo(() => projectCounts(meetings, saved), [meetings, saved])
  const [busyRow, setBusyRow] = useState<{ name: string; activity: RowActivity } | null>(null)
  // Once a rename or deletion removes the name, its activity goes too, or a later project of that
  // name would appear with it open.
  if (busyRow && !counts.has(busyRow.name)) setBusyRow(null)

  function setActivity(name: string, activity: RowActivity | null) {
    // A field closes only after the press that has left it, which may have opened another row's menu.
    if (activity) setBusyRow({ name, activity })
    else setBusyRow((row) => (row?.name === name ? null : row))
  }

  // Hides the activity in the same render in which the window becomes compact; the effect below
  // then forgets it, so that widening does not bring it back.
  const shown = shape.compact ? null : busyRow
  useEffect(() => {
    if (!busyRow || shown) return
    setBusyRow(null)
    onInterrupted()
  }, [busyRow, shown, onInterrupted])

  usePageEvent('mousedown', (event) => {
    if (busyRow?.activity !== 'menu') return
    // Presses inside the list are left to the rows. Closing here on the menu's own button would
    // let the click that follows open it again.
    if (!happenedIn(event, region.current) && !inSidebarPopup(event)) setBusyRow(null)
  })

  return (
    <>
      {shape.collapsed ? (
        <hr className="sidebar-divider" />
      ) : (
        <div className="sidebar-heading sidebar-fades eyebrow">{t('projectsHeader')}</div>
      )}
      <nav
        ref={region}
        className="sidebar-group"
        data-coach="projects"
        aria-label={t('projectsHeader')}
      >
        {[...counts].map(([name, count]) => (
          <ProjectRow
            key={name}
            name={name}
            count={count}
            shape={shape}
            activity={shown?.name === name ? shown.activity : null}
            onActivity={(activity) => setActivity(name, activity)}
          />
        ))}
        <NewProject shape={shape} />
      </nav>
    </>
  )
}
