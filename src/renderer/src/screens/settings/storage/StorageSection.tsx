/*
 * Shows where recordings are kept and how projects are organised. The folder comes in as a prop
 * and is opened by an app action; the default project is read from the shared state and set
 * through another. Editing the projects themselves is left to `ProjectsManager`, which reads the
 * same state, so its changes reach the picker without any wiring here.
 */
import { useTranslation } from 'react-i18next'
import { Select } from '../../../components/select/Select.tsx'
import { isWindows } from '../../../lib/browser/platform.ts'
import { logFailure } from '../../../lib/errors/logFailure.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { Row, RowGroup } from '../Row.tsx'
import { ProjectsManager } from './ProjectsManager.tsx'

/**
 * The folder may be undefined, in which case its row has no subtitle but keeps the button.
 */
export function StorageSection({ folder }: { folder?: string }) {
  const { t } = useTranslation('settings', { keyPrefix: 'storage' })
  const { revealStorage, setDefaultProject } = useAppActions()
  const defaultProject = useAppState((state) => state.defaultProject)
  // Unfiltered, so the picker offers the catch-all project even when the list below leaves it out.
  const projectNames = useAppState((state) => state.projectNames)

  return (
    <>
      <RowGroup>
        <Row title={t('folder.label')} sub={folder}>
          <button
            type="button"
            className="btn sm"
            onClick={() => revealStorage().catch(logFailure('revealStorage'))}
          >
            {t(isWindows() ? 'folder.revealWin' : 'folder.reveal')}
          </button>
        </Row>
      </RowGroup>
      <RowGroup title={t('projectsTitle')}>
        <Row title={t('defaultProject.label')} sub={t('defaultProject.sub')}>
          <Select
            className="chip"
            align="end"
            ariaLabel={t('defaultProject.label')}
            options={projectNames.map((name) => ({ value: name, label: name }))}
            value={defaultProject}
            onChange={setDefaultProject}
          />
        </Row>
        <ProjectsManager />
      </RowGroup>
    </>
  )
}
