const INVITE = /^velmora:\/\/join\/?#(v1\.[\w.-]{1,2000})$/;

/** The place in the app that an invite link leads to, or null for any other link. */
export function inviteRoute(link: string): string | null {
  const [, fragment] = INVITE.exec(link.trim()) ?? [];
  return fragment ? `#/join/${fragment}` : null;
}

/** Whether the app was started for a link, whatever that says. */
export const isAppLink = (argument: string) => argument.startsWith("velmora://");
