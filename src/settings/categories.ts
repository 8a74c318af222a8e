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

type Category = { key: string; label: string; icon: LucideIcon; Pane: ComponentType<PaneProps> }

export const SETTINGS_CATEGORIES: readonly Category[] = [
  { key: 'users', label: '用户管理', icon: UsersRound, Pane: UsersPane },
  { key: 'dict', label: '科目与类型', icon: BookType, Pane: DictionaryPane },
  { key: 'camera', label: '摄像头设置', icon: Camera, Pane: CameraPane },
  { key: 'autoexec', label: '功能启用配置', icon: ListChecks, Pane: FeaturesPane },
  { key: 'model', label: '大模型配置', icon: Sparkles, Pane: ModelsPane },
  { key: 'prompt', label: '提示词配置', icon: MessageSquareText, Pane: PromptsPane },
  { key: 'keys', label: '服务密钥', icon: KeyRound, Pane: KeysPane },
  { key: 'parent', label: '家长小程序', icon: Smartphone, Pane: ParentPane },
  { key: 'autostart', label: '是否开机启动', icon: Power, Pane: AutostartPane },
  { key: 'data', label: '数据备份、导入', icon: DatabaseBackup, Pane: DataPane },
  { key: 'usage', label: '用量·Token 消耗', icon: ChartNoAxesColumn, Pane: UsagePane },
  { key: 'update', label: '检查更新', icon: RefreshCw, Pane: UpdatePane },
  { key: 'reward', label: '积分抽奖', icon: Gift, Pane: RewardPane },
]
