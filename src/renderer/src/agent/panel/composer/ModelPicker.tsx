/*
 * Offers the agent models in a drop-down, cheapest first, and passes the chosen id to
 * `selectModel`. Opening the panel asks for the list through `loadModels`; the outcome is read
 * back from the app state. A failed load shows a retry in place of the drop-down, and an empty
 * list shows nothing.
 */
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { LoadFailed } from '../../../components/cloud/LoadFailed.tsx'
import { Select } from '../../../components/select/Select.tsx'
import { formatLocale } from '../../../i18n/i18n.ts'
import { hasFailed } from '../../../state/loaded.ts'
import { useAppState } from '../../../state/useApp.ts'
import { useAgentActions, useAgentState } from '../useAgent.tsx'

export function ModelPicker({ disabled }: { disabled: boolean }) {
  const { t, i18n } = useTranslation('agentPanel')
  const { selectModel, loadModels } = useAgentActions()
  const selectedId = useAgentState((state) => state.selectedModelId)
  const agentOpen = useAppState((state) => state.agentOpen)
  const load = useAppState((state) => state.agentModelsLoad)
  // `toSorted` gives a copy, so the array held in the state keeps its own order.
  const models = useAppState((state) =>
    state.agentModels.toSorted((a, b) => a.costMultiplier - b.costMultiplier),
  )
  // With no selection, or one whose model is gone from the list, the cheapest model is displayed.
  // This does not select it in the agent state.
  const shown = models.find(({ id }) => id === selectedId) ?? models[0]

  useEffect(() => {
    if (agentOpen) loadModels()
  }, [agentOpen, loadModels])

  if (hasFailed(load)) return <LoadFailed what="models" load={load} retry={loadModels} />
  if (!shown) return null

  function badge(multiplier: number): string | undefined {
    // A multiplier of 1 or less gets no hint. One of 1.5 is written "1.5" or "1,5", as the
    // language has it.
    if (multiplier <= 1) return undefined
    const n = multiplier.toLocaleString(formatLocale(i18n.language), { maximumFractionDigits: 2 })
    return t('modelBadgeMultiplier', { n })
  }

  return (
    <Select
      className="agent-quiet"
      ariaLabel={t('modelPickerAriaLabel')}
      align="end"
      disabled={disabled}
      value={shown.id}
      options={models.map(({ id, label, costMultiplier }) => ({
        value: id,
        label,
        hint: badge(costMultiplier),
      }))}
      onChange={selectModel}
    />
  )
}
