const VENDORS = /^(?:google|microsoft|apple|adobe|mozilla|jetbrains|the)\s+/i;
const SUFFIXES = /\s+(?:browser|app|desktop)$/i;
/** Shorter pieces of a name are ordinary words. */
const SHORTEST = 3;

/** Whether people mean this app: they write "chrome" for Google Chrome. */
export function namedIn(said: string, appName: string): boolean {
  const full = appName.trim().replace(/\.app$/i, "");
  const withoutVendor = full.replace(VENDORS, "");
  const short = withoutVendor.replace(SUFFIXES, "");
  const names = [full, withoutVendor, full.replace(SUFFIXES, ""), short];
  return names.some(
    (name) => (name.length >= SHORTEST || (name === full && name !== "")) && isWordIn(said, name),
  );
}

function isWordIn(text: string, name: string): boolean {
  const words = name.split(/\s+/).map((word) => RegExp.escape(word));
  return new RegExp(`(?<![\\p{L}\\p{N}])${words.join("\\s+")}(?![\\p{L}\\p{N}])`, "iu").test(text);
}
