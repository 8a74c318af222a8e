/*
 * Puts the present camera view into words beside a button that opens the camera settings. Nothing
 * is changed here: the text follows whatever the hook answers at each render.
 */
import { describeCameraView } from '../../../common/camera/view'
import { openCameraSettings } from '../../camera/openCameraSettings'
import { useCameraView } from '../../camera/useCameraView'
import { Button } from '../../ui/controls/Button'
import { Group, Line } from '../Group'

export function CameraPane() {
  const view = useCameraView()
  return (
    <Group title="摄像头设置" hint="画面倒着、反着，或者拍到了别的镜头，都在这里调。">
      <Line>
        <Button
          data-act="set-camera-open"
          title="打开摄像头画面设置（选摄像头 / 镜像 / 翻转 / 旋转）"
          onClick={openCameraSettings}
        >
          摄像头设置
        </Button>
        <span>当前：{describeCameraView(view)}</span>
      </Line>
    </Group>
  )
}
