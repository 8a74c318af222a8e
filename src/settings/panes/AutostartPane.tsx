/*
 * Shows the autostart setting as a switch; a change goes into the shared draft, which saves it
 * after a moment. A missing value counts as off.
 */
import { Switch } from '../../ui/controls/Switch'
import { editDraft, useDraft } from '../draft'
import { Group, Narrow } from '../Group'

export function AutostartPane() {
  const on = useDraft((draft) => draft.autostart)
  return (
    <Group title="是否开机启动">
      <Narrow>
        <Switch
          label="开机时自动启动Pelomi"
          hint="每天打开电脑就能看到今天的作业。"
          data-act="set-autostart"
          checked={!!on}
          onValue={(autostart) => editDraft({ autostart })}
        />
      </Narrow>
    </Group>
  )
}
