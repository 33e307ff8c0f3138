/** A username made of a display name: "Zoë Müller" is "zoe.muller". */
export function usernameFrom(displayName: string): string {
  const username = displayName
    .normalize("NFKD")
    .replace(/[\u0300-\u036f]/g, "")
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ".")
    .replace(/^\.|\.$/g, "")
    .slice(0, 32)
    .replace(/\.$/, "");
  return username.length >= 2 ? username : "me";
}
