/*
 * Adds or edits any connector as an admin and works out, from the type, the address and where the
 * page runs, whether it is stored for everybody or as the admin's own. That decision is made anew
 * at each render, so the help texts and the pairs editor follow it while the admin types.
 * Submitting validates, takes one of the two save paths and reports the name to the parent on
 * success.
 */
import { isLoopbackHost, type McpServerConfig } from "@velmora/protocol/mcp";
import { useState } from "react";
import { toast } from "sonner";
import { useAppInfo } from "../../../client/app-info.ts";
import { desktopBridge } from "../../../client/platform.ts";
import { useActionError } from "../../../client/use-action-error.ts";
import {
  argumentLines,
  type ConnectorFormValues,
  connectorEntryFromForm,
  namedPairs,
  validateServerConnectorForm,
} from "./connector-form.ts";
import { ConnectorFormFrame } from "./connector-form-frame.tsx";
import { ConnectorNameField } from "./connector-name-field.tsx";
import { ConnectorPairsEditor } from "./connector-pairs-editor.tsx";
import { ConnectorPlaceFields } from "./connector-place-fields.tsx";
import { refreshConnectorQueries, saveConnector } from "./save-connector.ts";
import { signInConnector } from "./use-connector-sign-in.ts";
import { useOwnConnector } from "./use-own-connector.ts";

interface ServerConnectorFormProps {
  initial: ConnectorFormValues;
  /**
   * When set, the name is locked and the connector stays everybody's, whatever its address.
   */
  existing?: McpServerConfig;
  /** The backend is the desktop app's own. */
  desktop: boolean;
  /** This is the desktop app signed in to a server, which it can lend connectors to. */
  here?: boolean;
  taken: ReadonlySet<string>;
  onBack?: () => void;
  onSaved: (name: string) => void;
}

/**
 * An admin's form for any connector. What a server can't run or reach itself, but this computer can,
 * becomes the admin's own connector instead of everybody's.
 */
export function ServerConnectorForm(props: ServerConnectorFormProps) {
  const { initial, existing, desktop, here = false, taken, onBack, onSaved } = props;
  const [values, setValues] = useState(initial);
  const [phase, setPhase] = useState<"new" | "tried" | "saving" | "saved">("new");
  const { error, run } = useActionError();
  const ownConnector = useOwnConnector();
  // False as well while the app info is still loading, so the loopback cases below apply once it
  // has arrived.
  const isServer = useAppInfo().data?.surface === "web";

  const { type, oauth } = values;
  const isEditing = existing !== undefined;
  const isProgram = type === "stdio";
  // Computed from this render's values; `submit` reads the same result, so what blocks saving is
  // what gets shown.
  const errors = validateServerConnectorForm(values, taken);
  // Nothing is marked before the first try, nor after saving, when the new name may already be in
  // `taken`.
  const shownErrors = phase === "new" || phase === "saved" ? {} : errors;

  const host = URL.parse(values.url.trim())?.hostname ?? "";
  // A loopback address means the machine that opens the connection, so on a server it points to
  // the server and not to the admin's computer.
  const isServerItself = isServer && !isProgram && isLoopbackHost(host);
  // In the desktop app a new loopback address is taken to mean this computer. In a plain browser
  // it stays the server's own, and the help text says so.
  const isOwnAddress = isServerItself && !isEditing && desktopBridge !== undefined;
  const mayRunHere = here && !isEditing;
  // A program goes to this computer only if the backend isn't the app's own; otherwise it is saved
  // for everybody in the usual way.
  const isOwnProgram = isProgram && !desktop && mayRunHere;
  const isOwn = isOwnAddress || isOwnProgram;

  const change = (part: Partial<ConnectorFormValues>) => setValues({ ...values, ...part });

  // Takes the values as typed, because an own connector's texts go along with it and not through
  // `ConnectorSecrets`. Two pairs of the same name leave the later one.
  const saveOwn = async (name: string) => {
    const texts = Object.fromEntries(
      namedPairs(values.pairs).map((pair) => [pair.name, pair.value]),
    );
    const place = isProgram
      ? { type, command: values.command.trim(), args: argumentLines(values.args), env: texts }
      : { type, url: values.url.trim(), headers: texts, ...(oauth && { auth: "oauth" as const }) };
    // Passes true rather than `here`, since whatever gets to this path is meant to run on or be
    // reached through this computer.
    await ownConnector.save({ name, ...place }, true);
    toast.success(
      isProgram
        ? `Added ${name} as your own connector: it runs on this computer.`
        : `Added ${name} as your own connector: Velmora reaches it through this computer.`,
    );
  };
  // Editing the address or type between tries can move a connector from the own path to this one,
  // hence `discard` first; if it fails, nothing is stored for everybody.
  const saveForAll = async (name: string) => {
    await ownConnector.discard();
    await saveConnector(name, (secrets) => connectorEntryFromForm(values, secrets, existing));
    refreshConnectorQueries();
    toast.success(`${isEditing ? "Saved" : "Added"} ${name}`);
    // Just for a new connector with a URL: a program has no sign-in, and after an edit the sign-in
    // is left to the connector's page. It comes last because it refers to the connector by its
    // saved name.
    if (!isEditing && !isProgram && oauth) await signInConnector(name);
  };
  // A failed save goes back to "tried", with the values intact for another go, and `onSaved` isn't
  // called.
  const submit = async () => {
    setPhase("tried");
    if (Object.keys(errors).length > 0) return;
    setPhase("saving");
    const name = values.name.trim();
    const isSaved = await run(() => (isOwn ? saveOwn(name) : saveForAll(name)));
    setPhase(isSaved ? "saved" : "tried");
    if (isSaved) onSaved(name);
  };

  return (
    <ConnectorFormFrame
      onSubmit={submit}
      error={error}
      saving={phase === "saving"}
      submitLabel={isEditing ? "Save" : "Add connector"}
      onBack={onBack}
    >
      <ConnectorNameField
        value={values.name}
        onChange={(name) => change({ name })}
        error={shownErrors.name}
        disabled={isEditing}
        autoFocus={!isEditing}
      />
      <ConnectorPlaceFields
        values={values}
        onChange={change}
        errors={shownErrors}
        typeHelp={typeHelp(desktop, mayRunHere)}
        programs={desktop || mayRunHere}
        whose="that"
        urlHelp={
          isOwnAddress
            ? `${host} is this computer: it becomes your own connector, reached through this desktop app (the server can't reach your computer's ${host} itself).`
            : isServerItself
              ? `${host} is the Velmora server itself: this connector runs there. One on your own computer is added in the desktop app, where ${host} means that computer.`
              : undefined
        }
        oauthHelp={`For servers you sign in to instead of giving them a token. ${isEditing ? "Sign in on its page." : "Signing in starts once it’s added."}`}
      />
      <ConnectorPairsEditor
        noun={isProgram ? "Variable" : "Header"}
        title={isProgram ? "Environment variables" : "Headers"}
        own={isOwn}
        pairs={values.pairs}
        error={shownErrors.pairs}
        onChange={(pairs) => change({ pairs })}
      />
    </ConnectorFormFrame>
  );
}

/**
 * The desktop case comes first, as there a program is everybody's and needs no word about becoming
 * the admin's own. The last text fits a form that offers no programs.
 */
function typeHelp(desktop: boolean, mayRunHere: boolean): string {
  const about = "HTTP is the current standard; SSE is the older streaming one.";
  if (desktop) return `${about} stdio starts the server as a program on this computer.`;
  return mayRunHere
    ? `${about} stdio starts the server as a program on this computer: it becomes your own connector, which only you use.`
    : `${about} Servers that run as a program (stdio) can only be added in the desktop app.`;
}
