/*
 * Gathers every schema change into one ordered list of named steps, and runs none of them itself.
 * Longer steps are imported from topic modules as arrays of SQL, while short ones stand inline.
 * Order carries meaning, because later steps alter tables that earlier ones made: `invite_codes`
 * needs `invites` from `accounts`, and `coop_views` needs the tables of `coop`. The number that
 * starts each name rises down the list, so sorting by name gives the same order. A new step
 * therefore goes at the end with a higher number.
 */
import {
  accounts,
  auditEvents,
  deviceOwner,
  passkeys,
  userIdentities,
} from "./migrations/accounts.ts";
import { coop, coopViews } from "./migrations/coop.ts";
import { fullText } from "./migrations/full-text.ts";
import { init } from "./migrations/init.ts";
import { memory, memoryProjects } from "./migrations/memory.ts";
import {
  audioGeneration,
  dropChatgptChat,
  imageGeneration,
  personalProviders,
  videoGeneration,
} from "./migrations/providers.ts";
import { sessionGroupsArchive, temporarySessions } from "./migrations/sessions.ts";
import { checkpoints, workspaces } from "./migrations/workspaces.ts";

/**
 * One step of the schema, as plain data: a name to know it by and the SQL that makes up the whole
 * of it. It has no field for the way back, so taking a change back means adding another step at
 * the end of the list.
 */
export interface Migration {
  /** Tells whether a database had it, so it never changes. */
  readonly name: string;
  /**
   * The order counts here too. `workspace_trust` first adds `trusted` with the default true, which
   * every existing row then has, and only then sets it to false where `kind` is 'codespace'; the
   * other way round, the UPDATE would name a column that isn't there yet. A NOT NULL column added
   * to a table with rows needs a default, since SQLite has to give those rows a value, whereas a
   * nullable one such as `pinned_at` simply reads as null in them.
   */
  readonly statements: readonly string[];
}

/**
 * Every step from an empty database to today's tables, in the order in which they apply. People's
 * databases stopped at any of them: a released one is never changed, merged or moved.
 */
export const migrations: readonly Migration[] = [
  { name: "20261013181608_init", statements: init },
  { name: "20261013181612_fts", statements: fullText },
  { name: "20261013194656_accounts", statements: accounts },
  { name: "20261013200716_workspaces", statements: workspaces },
  { name: "20261013210900_checkpoints", statements: checkpoints },
  {
    name: "20261013214626_ssh_workspaces",
    statements: ["ALTER TABLE workspaces ADD host text"],
  },
  { name: "20261013221500_passkeys", statements: passkeys },
  { name: "20261013224634_device_owner", statements: deviceOwner },
  {
    name: "20261014001644_project_pins",
    statements: ["ALTER TABLE projects ADD pinned_at integer"],
  },
  {
    name: "20261014023245_user_safeguards",
    statements: ["ALTER TABLE users ADD safeguards text NOT NULL DEFAULT 'inherit'"],
  },
  {
    name: "20261014144849_scratch_workspaces",
    statements: ["ALTER TABLE workspaces ADD scratch integer NOT NULL DEFAULT false"],
  },
  {
    name: "20261015040206_unseen_finish",
    statements: ["ALTER TABLE sessions ADD finished_unseen_at integer"],
  },
  { name: "20261015041028_session_groups_archive", statements: sessionGroupsArchive },
  {
    name: "20261017200000_chat_sandbox",
    statements: ["ALTER TABLE workspaces ADD sandbox integer NOT NULL DEFAULT false"],
  },
  { name: "20261017210000_temporary_sessions", statements: temporarySessions },
  { name: "20261017220000_memory", statements: memory },
  {
    name: "20261018120000_invite_codes",
    statements: ["ALTER TABLE invites ADD code_hint text"],
  },
  { name: "20261018180000_memory_projects", statements: memoryProjects },
  {
    name: "20261021090000_workspace_trust",
    statements: [
      "ALTER TABLE workspaces ADD trusted integer NOT NULL DEFAULT true",
      "UPDATE workspaces SET trusted = false WHERE kind = 'codespace'",
    ],
  },
  { name: "20261025140000_personal_providers", statements: personalProviders },
  { name: "20261030162847_user_identities", statements: userIdentities },
  { name: "20261102022322_image_generation", statements: imageGeneration },
  {
    name: "20261102024349_usage_cost_estimated",
    statements: ["ALTER TABLE usage_events ADD cost_estimated integer NOT NULL DEFAULT false"],
  },
  { name: "20261102170814_audit_events", statements: auditEvents },
  { name: "20261102170842_user_limits", statements: ["ALTER TABLE users ADD limits text"] },
  { name: "20261102171947_video_generation", statements: videoGeneration },
  {
    name: "20261105193140_checkpoint_folders",
    statements: ["ALTER TABLE checkpoints ADD workspace_id text"],
  },
  { name: "20261106075302_audio_generation", statements: audioGeneration },
  { name: "20261107000627_coop", statements: coop },
  { name: "20261107151259_coop_views", statements: coopViews },
  {
    name: "20261204074106_sticky_exodus",
    statements: ["ALTER TABLE devices ADD sign_in_id text"],
  },
  { name: "20261205090000_drop_chatgpt_chat", statements: dropChatgptChat },
  {
    name: "20261223210000_messages_that_write",
    // Which tasks wrote files is asked for each list of sessions, whose messages may be long.
    statements: [
      `CREATE INDEX messages_that_write ON messages (session_id)
        WHERE role = 'assistant'
          AND (instr(parts, '"name":"Write"') > 0 OR instr(parts, '"name":"Edit"') > 0)`,
    ],
  },
];
