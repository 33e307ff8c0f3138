/*
 * Draws one person as a list item with avatar, name and a status line if there is something to
 * say. At its end stands either the role as plain text or, when `hostControls` holds a session id,
 * the controls for that person.
 */
import type { Participant } from "@velmora/protocol/coop";
import { Avatar } from "../kit/avatar.tsx";
import { coopRoleLabels } from "./coop-roles.ts";
import { CoopPersonControls } from "./host/coop-person-controls.tsx";

export interface CoopPersonRowProps {
  person: Participant;
  me: string | null;
  /** The session in which the host may change what this person can do. */
  hostControls?: string | undefined;
}

export function CoopPersonRow({ person, me, hostControls }: CoopPersonRowProps) {
  const { id, name, avatar, online, role } = person;
  const status = statusText(person);
  return (
    <li className="flex min-h-8 items-center gap-2.5">
      <Avatar name={name} avatar={avatar} size="md" online={online} />
      <div className="min-w-0 flex-1">
        <p className="truncate">
          {name}
          {id === me && " (you)"}
        </p>
        {status && <p className="text-muted text-sm">{status}</p>}
      </div>
      {hostControls === undefined ? (
        <span className="text-muted text-sm">{coopRoleLabels[role]}</span>
      ) : (
        <CoopPersonControls sessionId={hostControls} person={person} />
      )}
    </li>
  );
}

/**
 * The first case that applies wins. Being offline hides all else, even for the host, and trust
 * hides whose models answer: a trusted guest with their own models reads only "Trusted with
 * approvals". Null leaves the line out.
 */
function statusText({ online, role, trusted, models }: Participant): string | null {
  if (!online) return "Away";
  if (role === "host") return null;
  if (trusted) return "Trusted with approvals";
  return models === "own" ? "Answers with their own models" : null;
}
