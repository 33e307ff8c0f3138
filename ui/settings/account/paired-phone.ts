export interface PairedPhone {
  name: string;
  model: string;
  appVersion: string;
}

const meaningless = ["", "iphone", "ipad", "phone", "ipod touch"];

/** What to call a phone that signed in: its own name, or whose phone it is when that says nothing. */
export function phoneName({ name, model }: PairedPhone, person = ""): string {
  const own = name.trim();
  if (!meaningless.includes(own.toLowerCase())) return own;
  const mentions = (word: string) => `${name} ${model}`.toLowerCase().includes(word);
  const kind = mentions("ipad") ? "iPad" : mentions("iphone") ? "iPhone" : "phone";
  const [firstName] = person.trim().split(/\s+/);
  return firstName ? `${firstName}’s ${kind}` : kind.charAt(0).toUpperCase() + kind.slice(1);
}

export const phoneDetail = ({ model, appVersion }: PairedPhone) =>
  [model.trim(), appVersion && `Velmora ${appVersion}`].filter(Boolean).join(" · ");
