/*
 * Shows links to the service's console, with addresses taken from the build settings.
 */
import { BUTTONS } from '../../common/names'
import { serviceBilling, serviceSignIn } from '../../resources/build-settings.json'
import { Line } from './Group'

/**
 * Each key ends the data-act of its link behind the scope, as in keys-volcano-signin, which keeps
 * the marks apart where the links appear in both scopes.
 */
const SERVICE_CONSOLE_LINKS = [
  { key: 'signin', label: '火山引擎平台登录', url: serviceSignIn },
  { key: 'finance', label: BUTTONS.costs, url: serviceBilling },
] as const

/** The pages of the service's own console, which open in the system's browser. */
export const ServiceLinks = ({ scope }: { scope: 'keys' | 'usage' }) => (
  <Line data-act={`${scope}-volcano-links`}>
    <span>火山引擎快捷入口：</span>
    {SERVICE_CONSOLE_LINKS.map(({ key, label, url }) => (
      <a
        key={key}
        href={url}
        title={url}
        target="_blank"
        rel="noopener noreferrer"
        data-act={`${scope}-volcano-${key}`}
      >
        {label}
      </a>
    ))}
  </Line>
)
