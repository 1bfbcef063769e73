/*
 * Draws the top row of the sidebar: a logo button that switches between the expanded and collapsed
 * modes and, while there is room, a second button that only collapses. The content and labels
 * follow `collapsed`, but the remembered width follows `modeCollapsed`, since the two can differ
 * while a collapse is under way.
 */
import { Icon, KeloLogo } from '@kelo/ui'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { tip, tipLabel } from '../../components/tooltip/tip.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import type { SidebarShape } from './shape.ts'

interface BrandRowProps {
  shape: SidebarShape
  renderedWidth: number | undefined
}

export function BrandRow({ shape, renderedWidth }: BrandRowProps) {
  const { t } = useTranslation(['sidebar', 'common'])
  const { setSidebarMode } = useAppActions()
  const { compact, modeCollapsed, collapsed } = shape
  const action = t(collapsed ? 'expandPanel' : 'collapsePanel')

  // The row keeps its last full width, so that the narrowing column covers it and squeezes nothing.
  const width = useAppState((state) => renderedWidth ?? state.sidebarWidth)
  const [pinnedWidth, setPinnedWidth] = useState(width)
  // Setting state during render makes React render again before it paints, and the comparison ends
  // that after one round. Once the mode is collapsed the width is ignored: when `renderedWidth`
  // drops from 248 to 60, the row stays pinned at 248 until `collapsed` removes the inline width.
  if (!modeCollapsed && width !== pinnedWidth) setPinnedWidth(width)

  return (
    <div className="sidebar-brand" style={collapsed ? undefined : { width: pinnedWidth }}>
      <button
        type="button"
        className="sidebar-logo serif"
        disabled={compact}
        aria-label={t('brandActionAria', { action })}
        {...tip(action, { side: collapsed ? 'right' : undefined })}
        onClick={() => setSidebarMode(collapsed ? 'expanded' : 'collapsed')}
      >
        <KeloLogo size={28} />
        {!collapsed && <span className="sidebar-fades">{t('common:brandName')}</span>}
      </button>
      {!collapsed && (
        <button
          type="button"
          className="icon-btn"
          data-focus-heir=".sidebar-logo"
          {...tipLabel(t('collapsePanel'))}
          onClick={() => setSidebarMode('collapsed')}
        >
          <Icon name="panelLeft" size={16} />
        </button>
      )}
    </div>
  )
}
