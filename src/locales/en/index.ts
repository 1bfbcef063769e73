/*
 * Gathers the English JSON catalogs into one object, keyed by namespace. Nothing is loaded on
 * demand: importing this module brings in all of them. The import attribute tells the runtime to
 * read each file as JSON, not as code.
 */
import agentPanel from './agentPanel.json' with { type: 'json' }
import audioPlayer from './audioPlayer.json' with { type: 'json' }
import calendar from './calendar.json' with { type: 'json' }
import common from './common.json' with { type: 'json' }
import importAndModels from './importAndModels.json' with { type: 'json' }
import library from './library.json' with { type: 'json' }
import login from './login.json' with { type: 'json' }
import main from './main.json' with { type: 'json' }
import meetingDetail from './meetingDetail.json' with { type: 'json' }
import menu from './menu.json' with { type: 'json' }
import notes from './notes.json' with { type: 'json' }
import onboarding from './onboarding.json' with { type: 'json' }
import recording from './recording.json' with { type: 'json' }
import search from './search.json' with { type: 'json' }
import settings from './settings.json' with { type: 'json' }
import share from './share.json' with { type: 'json' }
import sidebar from './sidebar.json' with { type: 'json' }
import tagEditor from './tagEditor.json' with { type: 'json' }
import tagFilter from './tagFilter.json' with { type: 'json' }
import validation from './validation.json' with { type: 'json' }
import whatsNew from './whatsNew.json' with { type: 'json' }

/**
 * The shorthand makes each import name the namespace, so renaming an import also changes the
 * prefix of its keys, such as `notes:`. A catalog that is imported but not listed here stays out
 * of `catalogs`, and the copy rules do not see it.
 */
export const en = {
  common,
  validation,
  main,
  menu,
  onboarding,
  login,
  library,
  sidebar,
  importAndModels,
  meetingDetail,
  search,
  recording,
  audioPlayer,
  agentPanel,
  tagEditor,
  tagFilter,
  settings,
  calendar,
  whatsNew,
  notes,
  share,
}
