import { Empty } from '../../ui/controls/Empty'

export const ParentPane = () => (
  <Empty title="家长小程序还不能连接" text="连接家长手机的这一步还没有做好，做好后会出现在这里。" />
)
