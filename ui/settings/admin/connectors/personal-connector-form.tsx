/*
 * Adds or edits a person's own connector, either a program or a URL. The state starts from the
 * existing connector if there is one; submitting checks it, turns it into the server's input,
 * saves it through the own-connector hook and may then start the sign-in. Steps that fail throw,
 * and the shared error runner around the whole save gives the frame its message.
 */
import { McpServerName, type PersonalConnector } from "@velmora/protocol/mcp";
import { useState } from "react";
import { toast } from "sonner";
import { useActionError } from "../../../client/use-action-error.ts";
import { argumentLines, emptyConnectorForm, namedPairs } from "./connector-form.ts";
import { ConnectorFormFrame } from "./connector-form-frame.tsx";
import { ConnectorNameField } from "./connector-name-field.tsx";
import { ConnectorPlaceFields } from "./connector-place-fields.tsx";
import { signInPersonalConnector } from "./personal-connector-actions.ts";
import { type PersonalPair, PersonalPairsEditor } from "./personal-pairs-editor.tsx";
import { useOwnConnector } from "./use-own-connector.ts";

interface ConnectorFormProps {
  /**
   * Left out when adding; its presence turns the form into an editor.
   */
  existing?: PersonalConnector;
  /** This computer can lend connectors to the server. */
  here: boolean;
  /** The person's other connectors have these names; the edited one's may be among them. */
  taken: ReadonlySet<string>;
  onBack?: () => void;
  onDone: () => void;
}

/** The form for a connector that only the person uses. Stored values never come back to it. */
export function ConnectorForm({ existing, here, taken, onBack, onDone }: ConnectorFormProps) {
  // Built once at mount, so a later change of `existing` doesn't reach an open form. The arguments
  // become one text with a line for each, which `argumentLines` turns back into a list on saving.
  const [values, setValues] = useState(() => ({
    ...emptyConnectorForm,
    ...(existing && {
      name: existing.name,
      type: existing.type,
      command: existing.command ?? "",
      args: existing.args.join("\n"),
      url: existing.url ?? "",
      oauth: existing.auth === "oauth",
    }),
  }));
  const [pairs, setPairs] = useState(() => storedPairs(existing));
  const [saving, setSaving] = useState(false);
  const { error, run } = useActionError();
  const ownConnector = useOwnConnector(existing);
  const { type, oauth } = values;
  const isProgram = type === "stdio";
  const change = (part: Partial<typeof values>) => setValues({ ...values, ...part });

  // Throws the first problem it finds, for `run` to catch. The connector's own saved name passes
  // even if `taken` holds it, or saving without renaming would fail.
  const check = (name: string) => {
    if (!McpServerName.safeParse(name).success)
      throw new Error("Name it with up to 64 letters, digits, - and _.");
    if (name !== ownConnector.saved?.name && taken.has(name))
      throw new Error(`You have a connector called ${name} already.`);
    if (isProgram && !values.command.trim()) throw new Error("Enter the command that starts it.");
    if (!isProgram && !values.url.trim()) throw new Error("Enter its URL.");
  };
  const save = async () => {
    const name = values.name.trim();
    check(name);
    // A stored pair left empty becomes null, which keeps the stored value; a new pair left empty
    // is sent as "". If two pairs share a name, the later one wins.
    const texts = Object.fromEntries(
      namedPairs(pairs).map((pair) => [pair.name, pair.saved && !pair.value ? null : pair.value]),
    );
    // A program never gets `auth`, even if the box was ticked before the type was switched.
    const place = isProgram
      ? { command: values.command.trim(), args: argumentLines(values.args), env: texts }
      : { url: values.url.trim(), headers: texts, ...(oauth && { auth: "oauth" as const }) };
    // Carries over what this form doesn't show, so that an edit doesn't lose the switch and the
    // disabled tools.
    const kept = existing && { enabled: existing.enabled, disabledTools: existing.disabledTools };
    const saved = await ownConnector.save({ ...kept, name, type, ...place }, here);
    toast.success(`${existing ? "Saved" : "Added"} ${saved.name}`);
    // Signs in only where sign-in is new: editing a connector that had it already doesn't start it
    // again. If this throws, the connector is saved but `onDone` isn't called, so the form stays
    // open.
    if (saved.auth && !existing?.auth) await signInPersonalConnector(saved.id);
    onDone();
  };
  const submit = async () => {
    setSaving(true);
    await run(save);
    setSaving(false);
  };

  return (
    <ConnectorFormFrame
      onSubmit={submit}
      error={error}
      saving={saving}
      submitLabel={existing ? "Save" : "Add connector"}
      onBack={onBack}
    >
      <ConnectorNameField
        whose="Its tools appear"
        value={values.name}
        onChange={(name) => change({ name })}
        autoFocus={!existing}
      />
      <ConnectorPlaceFields
        values={values}
        onChange={change}
        typeHelp="stdio starts the server as a program on your computer, where the desktop app is signed in here. An address on your computer or its network is reached through it too."
        whose="your"
      />
      <PersonalPairsEditor isProgram={isProgram} pairs={pairs} onChange={setPairs} />
    </ConnectorFormFrame>
  );
}

/**
 * Values aren't part of a connector, just their names, so the pairs start empty and marked as
 * saved: `["TOKEN"]` becomes one pair named TOKEN with the value "".
 */
function storedPairs(connector: PersonalConnector | undefined): readonly PersonalPair[] {
  if (!connector) return [];
  const names = connector.type === "stdio" ? connector.envKeys : connector.headerKeys;
  return names.map((name) => ({ name, value: "", saved: true }));
}
