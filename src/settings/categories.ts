/*
 * Lists the categories of the settings, tying each key to a label, an icon and the component of
 * its pane. The labels are read from SETTINGS under the same key, so the wording is kept in one
 * place. Panes stand here as components, not as finished elements: whoever walks the list renders
 * them and passes `shown` to each.
 */
import {
  BookType,
  Camera,
  ChartNoAxesColumn,
  DatabaseBackup,
  Gift,
  KeyRound,
  ListChecks,
  MessageSquareText,
  Power,
  RefreshCw,
  Smartphone,
  Sparkles,
  UsersRound,
  type LucideIcon,
} from 'lucide-react'
import type { ComponentType } from 'react'
import { SETTINGS } from '../../common/names'
import { AutostartPane } from './panes/AutostartPane'
import { CameraPane } from './panes/CameraPane'
import { DataPane } from './panes/DataPane'
import { DictionaryPane } from './panes/DictionaryPane'
import { FeaturesPane } from './panes/FeaturesPane'
import { KeysPane } from './panes/KeysPane'
import { ModelsPane } from './panes/ModelsPane'
import { ParentPane } from './panes/ParentPane'
import { PromptsPane } from './panes/PromptsPane'
import { RewardPane } from './panes/RewardPane'
import { UpdatePane } from './panes/UpdatePane'
import { UsagePane } from './panes/UsagePane'
import { UsersPane } from './panes/UsersPane'

/** All panes stay in the page; `shown` tells one that it is the one to be seen. */
export type PaneProps = { shown: boolean }

/**
 * A pane that has no use for `shown`, such as AutostartPane, fits this type too, since a function
 * may take fewer parameters than its type offers.
 */
type Category = { key: string; label: string; icon: LucideIcon; Pane: ComponentType<PaneProps> }

/**
 * Whoever walks the array meets the categories in this order. The key is a plain string, so the
 * compiler notices neither a doubled nor a misspelt one here.
 */
export const SETTINGS_CATEGORIES: readonly Category[] = [
  { key: 'users', label: SETTINGS.users, icon: UsersRound, Pane: UsersPane },
  { key: 'dict', label: SETTINGS.dict, icon: BookType, Pane: DictionaryPane },
  { key: 'camera', label: SETTINGS.camera, icon: Camera, Pane: CameraPane },
  { key: 'autoexec', label: SETTINGS.autoexec, icon: ListChecks, Pane: FeaturesPane },
  { key: 'model', label: SETTINGS.model, icon: Sparkles, Pane: ModelsPane },
  { key: 'prompt', label: SETTINGS.prompt, icon: MessageSquareText, Pane: PromptsPane },
  { key: 'keys', label: SETTINGS.keys, icon: KeyRound, Pane: KeysPane },
  { key: 'parent', label: SETTINGS.parent, icon: Smartphone, Pane: ParentPane },
  { key: 'autostart', label: SETTINGS.autostart, icon: Power, Pane: AutostartPane },
  { key: 'data', label: SETTINGS.data, icon: DatabaseBackup, Pane: DataPane },
  { key: 'usage', label: SETTINGS.usage, icon: ChartNoAxesColumn, Pane: UsagePane },
  { key: 'update', label: SETTINGS.update, icon: RefreshCw, Pane: UpdatePane },
  { key: 'reward', label: SETTINGS.reward, icon: Gift, Pane: RewardPane },
]
