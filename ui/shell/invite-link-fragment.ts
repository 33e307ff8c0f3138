import { inviteFragment, parseInviteFragment } from "@velmora/protocol/coop";

/** The part of an invite link that joins; nothing when the text is no invite. */
export function inviteLinkFragment(text: string): string | undefined {
  const fragment = inviteFragment(text.trim());
  return parseInviteFragment(fragment) ? fragment : undefined;
}
