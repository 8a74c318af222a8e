/** An open notebook with a young leaf: the picture of places where nothing is yet. */
export const Sprout = ({ size = 132 }: { size?: number }) => (
  <svg width={size} height={(size * 100) / 132} viewBox="0 0 132 100" fill="none" aria-hidden>
    <ellipse cx="66" cy="90" rx="52" ry="7" fill="var(--ground-deep)" />
    <path
      d="M66 80c-9-6-23-8-40-7V41c17-1 31 1 40 7 9-6 23-8 40-7v32c-17-1-31 1-40 7Z"
      fill="var(--surface)"
      stroke="var(--accent-line)"
      strokeWidth="2"
      strokeLinejoin="round"
    />
    <path d="M66 48v32" stroke="var(--accent-line)" strokeWidth="2" />
    <path
      d="M35 51c8 0 15 1 21 4M35 59c8 0 15 1 21 4M97 51c-8 0-15 1-21 4M97 59c-8 0-15 1-21 4"
      stroke="var(--line-strong)"
      strokeWidth="2"
      strokeLinecap="round"
    />
    <path d="M66 48c0-11 1-18 4-24" stroke="var(--accent)" strokeWidth="2.4" strokeLinecap="round" />
    <path d="M69 27c-1-12 7-20 22-20 0 14-8 22-22 20Z" fill="var(--accent)" />
    <path d="M67 36c-2-9-9-14-20-13 1 10 9 15 20 13Z" fill="var(--accent-line)" />
  </svg>
)
