/*
 * Sets up a known service, by token or by sign-in, and decides who gets the connector. Mode,
 * preset and surroundings together settle whether it becomes the person's own or everybody's, and
 * submitting takes the matching path. Problems are worked out at each render but shown only after
 * a first try. On both paths the connector is stored before any sign-in starts, so a failed
 * sign-in can leave a saved connector behind an open form.
 */
import { useState } from "react";
import { toast } from "sonner";
import { useActionError } from "../../../client/use-action-error.ts";
import { SegmentedControl } from "../../../kit/segmented-control.tsx";
import { connectorNameProblem } from "./connector-form.ts";
import { ConnectorFormFrame } from "./connector-form-frame.tsx";
import { ConnectorNameField } from "./connector-name-field.tsx";
import type { ConnectorPreset } from "./connector-presets.ts";
import { signInPersonalConnector } from "./personal-connector-actions.ts";
import {
  oauthPresetConfig,
  personalPresetInput,
  presetConnectorEntry,
  uniqueName,
} from "./preset-connector.ts";
import { PresetTokenFields } from "./preset-token-fields.tsx";
import { refreshConnectorQueries, saveConnector } from "./save-connector.ts";
import { signInConnector } from "./use-connector-sign-in.ts";
import { useOwnConnector } from "./use-own-connector.ts";

interface PresetConnectorFormProps {
  preset: ConnectorPreset;
  /** The backend is the desktop app's own. */
  desktop: boolean;
  /** This is the desktop app signed in to a server, which it can lend connectors to. */
  here: boolean;
  /**
   * Passed on to the preset when its server entry is built; undefined reaches it as an empty
   * string.
   */
  platform: string | undefined;
  /** It becomes the person's own in any case. */
  personal?: boolean;
  taken: ReadonlySet<string>;
  onBack: () => void;
  onSaved: (name: string) => void;
}

/** Sets up one of the known services. */
export function PresetConnectorForm(props: PresetConnectorFormProps) {
  const { preset, desktop, here, platform, personal = false, taken, onBack, onSaved } = props;
  const { oauth, desktopOnly, token: asked } = preset;
  // False just for a desktop-only preset opened where there is neither the app's own backend nor a
  // computer to lend.
  const runsHere = !desktopOnly || desktop || here;
  // Affects the starting mode and nothing else: with `here` true, the control below still lets the
  // admin switch to a token, which makes the connector their own.
  const mustSignIn = oauth !== undefined && desktopOnly && !desktop && !personal;

  const [mode, setMode] = useState<"token" | "signIn">(
    runsHere && !mustSignIn ? "token" : "signIn",
  );
  // Picked once at mount. If the preset's id is `notes` and both `notes` and `notes-2` are taken,
  // the field starts with `notes-3`.
  const [name, setName] = useState(() => uniqueName(preset.id, taken));
  const [token, setToken] = useState("");
  const [fields, setFields] = useState<Readonly<Record<string, string>>>({});
  const [phase, setPhase] = useState<"new" | "tried" | "saving" | "saved">("new");
  const { error, run } = useActionError();
  const ownConnector = useOwnConnector();

  const isToken = mode === "token";
  // Changes with the mode: for a desktop-only preset on a server, a token makes it the admin's
  // own, while sign-in makes it everybody's.
  const isOwn = personal || (isToken && desktopOnly && !desktop);
  // Leaves out the name this form has itself saved, or a second try after a failed sign-in would
  // be told that its name is taken.
  const others = new Set([...taken].filter((one) => one !== ownConnector.saved?.name));
  // Blank counts as missing: a token or field of spaces alone is a problem. In sign-in mode
  // neither is asked for, so just the name can be wrong.
  const problems = {
    name: connectorNameProblem(name, others),
    token: isToken && asked && !token.trim() ? `Paste your ${asked.label}.` : undefined,
    fields: (isToken ? preset.fields : []).filter(({ id }) => !fields[id]?.trim()),
  };
  const isValid = !problems.name && !problems.token && problems.fields.length === 0;
  // Hidden again once saved, when `taken` may already hold the new name and would flag it.
  const showsProblems = phase === "tried" || phase === "saving";

  // `!isToken` asks for the sign-in form of the input, which has a URL and no token.
  const saveOwn = async (values: Parameters<typeof personalPresetInput>[1]) => {
    const input = personalPresetInput(preset, values, !isToken);
    const saved = await ownConnector.save(input, here);
    toast.success(
      personal
        ? `Added ${values.name}`
        : `Added ${values.name} as your own connector: it runs on this computer.`,
    );
    if (saved.auth) await signInPersonalConnector(saved.id);
  };
  // The mode can change between tries, so an earlier one may have gone through `saveOwn`;
  // `discard` therefore comes before anything is stored for everybody, and if it fails, nothing
  // is.
  const saveForAll = async (values: Parameters<typeof presetConnectorEntry>[1]) => {
    await ownConnector.discard();
    await saveConnector(values.name, (secrets) =>
      isToken ? presetConnectorEntry(preset, values, secrets) : oauthPresetConfig(preset),
    );
    refreshConnectorQueries();
    toast.success(`Added ${values.name}`);
    if (!isToken) await signInConnector(values.name);
  };
  // "tried" is set before the check so that an invalid form shows its problems instead of silently
  // doing nothing.
  const submit = async () => {
    setPhase("tried");
    if (!isValid) return;
    setPhase("saving");
    // The name is trimmed here; the token is trimmed later, where the input is built.
    const values = { name: name.trim(), token, fields, platform };
    const isSaved = await run(() => (isOwn ? saveOwn(values) : saveForAll(values)));
    setPhase(isSaved ? "saved" : "tried");
    if (isSaved) onSaved(values.name);
  };

  return (
    <ConnectorFormFrame
      onSubmit={submit}
      error={error}
      saving={phase === "saving"}
      submitLabel={isToken ? "Add connector" : "Add and sign in"}
      onBack={onBack}
    >
      <ConnectorNameField
        value={name}
        onChange={setName}
        error={showsProblems ? problems.name : undefined}
      />
      {oauth && asked && runsHere && (
        <SegmentedControl
          aria-label="How to connect"
          className="self-start"
          items={[
            { value: "token", label: asked.label },
            { value: "signIn", label: `Sign in with ${preset.name}` },
          ]}
          value={mode}
          onValueChange={setMode}
        />
      )}
      {isToken ? (
        <PresetTokenFields
          preset={preset}
          token={token}
          fields={fields}
          onTokenChange={setToken}
          onFieldsChange={setFields}
          tokenError={showsProblems ? problems.token : undefined}
          missing={showsProblems ? problems.fields : []}
          own={isOwn}
        />
      ) : (
        <p className="text-secondary">
          Once it’s added, {preset.name} opens {desktop ? "in your browser" : "in a new tab"} for
          you to sign in and allow access. Velmora keeps what it gets encrypted and uses it{" "}
          {personal ? "for your sessions only" : "for everyone’s sessions"}.
        </p>
      )}
      {isToken && isOwn && !personal && (
        <p className="text-sm text-muted">
          On a server it becomes your own connector: it runs on this computer, in this desktop app,
          and only you use it.
        </p>
      )}
    </ConnectorFormFrame>
  );
}
