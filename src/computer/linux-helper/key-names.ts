/** What the agent calls the keys, beside the names that the X server has for them. */
const NAMES: Readonly<Record<string, string>> = {
  cmd: "ctrl",
  command: "ctrl",
  control: "ctrl",
  ctrl: "ctrl",
  option: "alt",
  opt: "alt",
  alt: "alt",
  meta: "Super_L",
  super: "Super_L",
  win: "Super_L",
  shift: "shift",
  return: "Return",
  enter: "Return",
  esc: "Escape",
  escape: "Escape",
  tab: "Tab",
  space: "space",
  backspace: "BackSpace",
  delete: "Delete",
  del: "Delete",
  insert: "Insert",
  up: "Up",
  down: "Down",
  left: "Left",
  right: "Right",
  home: "Home",
  end: "End",
  pageup: "Prior",
  pagedown: "Next",
  plus: "plus",
  minus: "minus",
};

/** As `xdotool` takes them. Fails for a key that there isn't. */
export function keyChord(keys: readonly string[]): string {
  return keys.map(keyName).join("+");
}

function keyName(key: string): string {
  const known = NAMES[key];
  if (known) return known;
  if (/^f([1-9]|1\d|2[0-4])$/.test(key)) return key.toUpperCase();
  const [character = "", ...more] = key;
  if (!character || more.length > 0) throw new Error(`There is no key called ${key}.`);
  // Any character has a name by its number.
  return /[a-z\d]/.test(character) ? character : `U${character.codePointAt(0)?.toString(16)}`;
}
