/*
 * Edits the part of a connector that says how to reach its server. The type picks which fields
 * appear: a command and arguments for stdio, a URL and the OAuth switch for http and sse. The
 * values stay with the parent, which gets only the changed field from each edit and has to merge
 * it. The help texts come in as props because they depend on who uses the form.
 */
import type { McpTransport } from "@velmora/protocol/mcp";
import type { ReactNode } from "react";
import { Field } from "../../../kit/field.tsx";
import { SegmentedControl } from "../../../kit/segmented-control.tsx";
import { Switch } from "../../../kit/switch.tsx";
import { TextArea } from "../../../kit/text-area.tsx";
import { TextInput } from "../../../kit/text-input.tsx";
import type { ConnectorFormValues } from "./connector-form.ts";
import { CONNECTOR_TYPE_LABELS } from "./connector-labels.ts";

/**
 * Sets the order of the segments on screen; a transport missing here couldn't be chosen.
 */
const types: readonly McpTransport[] = ["http", "sse", "stdio"];

/**
 * A slice of the full form values, so a form that lacks names or pairs in this shape can use the
 * fields too.
 */
type Place = Pick<ConnectorFormValues, "type" | "url" | "command" | "args" | "oauth">;

interface ConnectorPlaceFieldsProps {
  values: Place;
  /**
   * Gets one field per call, such as { type: "sse" }. Merge it into the old values: replacing them
   * would lose the rest.
   */
  onChange: (change: Partial<Place>) => void;
  /**
   * Shown next to their fields only. An error for the command is out of sight while the type is
   * http or sse, and one for the URL while it is stdio.
   */
  errors?: { command?: string; url?: string };
  typeHelp: string;
  /** Whether programs can be chosen. */
  programs?: boolean;
  /** Whose environment fills in the references: "that" or "your" computer's. */
  whose: "that" | "your";
  /**
   * Shown for http and sse only, like oauthHelp.
   */
  urlHelp?: string | undefined;
  oauthHelp?: ReactNode;
}

/** Where a connector's server is: an address, or the program that is started. */
export function ConnectorPlaceFields(props: ConnectorPlaceFieldsProps) {
  // Programs are allowed unless the parent says otherwise. With programs false the stdio segment
  // is disabled, but a connector that already has this type still shows its command and arguments.
  const { values, onChange, errors = {}, typeHelp, programs = true } = props;
  // Switching the type sends only the type, so the URL typed before is still there after going to
  // stdio and back. args is plain text here; argumentLines splits it when saving, where "-y" and
  // "pkg" on two lines become two arguments and blank lines are dropped.
  const { type, url, command, args, oauth } = values;
  return (
    <>
      <Field label="Connects over" description={typeHelp}>
        <SegmentedControl
          aria-label="Connects over"
          className="self-start"
          items={types.map((value) => ({
            value,
            label: CONNECTOR_TYPE_LABELS[value],
            disabled: value === "stdio" && !programs,
          }))}
          value={type}
          onValueChange={(next) => onChange({ type: next })}
        />
      </Field>
      {type === "stdio" ? (
        <>
          <Field
            label="Command"
            description={`The program, or its full path. \${VAR} here and in the arguments is filled in from ${props.whose} computer’s environment.`}
            error={errors.command}
          >
            <TextInput
              placeholder="npx"
              autoComplete="off"
              spellCheck={false}
              value={command}
              onChange={(event) => onChange({ command: event.target.value })}
              className="font-mono"
            />
          </Field>
          <Field label="Arguments" description="One per line.">
            <TextArea
              rows={3}
              placeholder={"-y\n@scope/mcp-server"}
              spellCheck={false}
              value={args}
              onChange={(event) => onChange({ args: event.target.value })}
              className="font-mono"
            />
          </Field>
        </>
      ) : (
        <>
          <Field label="URL" description={props.urlHelp} error={errors.url}>
            <TextInput
              inputMode="url"
              placeholder="https://example.com/mcp"
              autoComplete="off"
              spellCheck={false}
              value={url}
              onChange={(event) => onChange({ url: event.target.value })}
            />
          </Field>
          <Field description={props.oauthHelp}>
            {/* biome-ignore lint/a11y/noLabelWithoutControl: the switch is a control */}
            <label className="flex items-center justify-between gap-4 text-md font-medium">
              Sign in with OAuth
              <Switch checked={oauth} onCheckedChange={(on) => onChange({ oauth: on })} />
            </label>
          </Field>
        </>
      )}
    </>
  );
}
