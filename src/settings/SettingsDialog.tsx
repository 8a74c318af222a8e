import { ModalDialog } from '../ui/chrome/ModalDialog'
import { Empty } from '../ui/controls/Empty'

export const SettingsDialog = ({ onClose }: { category: string; onClose: () => void }) => (
  <ModalDialog title="设置" onClose={onClose}>
    <Empty title="设置还在准备" text="这一页做好后，服务密钥和各项选择都在这里。" />
  </ModalDialog>
)
