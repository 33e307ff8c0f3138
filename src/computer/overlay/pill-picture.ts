/** What the person reads while the agent has their mouse and keyboard. */
export interface PillState {
  readonly title: string;
  readonly hint: string;
  /** How much of the time is over for which Esc has to be held; 1 at its end. */
  readonly held: number;
}

export const PILL = { width: 300, height: 56, radius: 12 } as const;
export const ACCENT = "#3F9D83";
const RADIUS = 13;

export function pillPicture({ title, hint, held }: PillState): string {
  const around = 2 * Math.PI * RADIUS;
  const ring = `cx="27" cy="28" r="${RADIUS}" fill="none" stroke-width="3.5"`;
  const { width, height } = PILL;
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" font-family="Inter, Cantarell, Noto Sans, DejaVu Sans, sans-serif">
  <rect width="${width}" height="${height}" fill="#1C1B19"/>
  <circle ${ring} stroke="#4A4844"/>
  <circle ${ring} stroke="${ACCENT}" stroke-linecap="round" transform="rotate(-90 27 28)"
    stroke-dasharray="${held * around} ${around}"${held > 0 ? "" : ' visibility="hidden"'}/>
  <text x="51" y="25" font-size="12.5" font-weight="600" fill="#F0EFEC">${title}</text>
  <text x="51" y="42" font-size="12" fill="#B4B1AA">${hint}</text>
</svg>`;
}
