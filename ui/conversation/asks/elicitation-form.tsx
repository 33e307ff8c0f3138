/*
 * Turns a connector's schema into a form and sends back what was filled in. The schema is read
 * once into a list of fields, their defaults become the starting values, and each change replaces
 * one value by its field's name. On every render the values are checked and collected again; the
 * result both enables Submit and is what gets sent. The inputs hold no state of their own, so the
 * values here are the one source for what is shown and sent.
 */
import type { ElicitationRequest } from "@velmora/protocol/interactions";
import { type FormEvent, useState } from "react";
import { Button } from "../../kit/button.tsx";
import { Field } from "../../kit/field.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import { AskCard } from "./ask-card.tsx";
import type { AskProps } from "./ask-props.ts";
import { OptionRow } from "./option-row.tsx";
import {
  collectElicitationContent,
  type FieldValue,
  fieldDefault,
  type SchemaField,
  schemaFields,
} from "./schema-fields.ts";

/** A form that a connector describes. */
export function ElicitationForm({ request, sending, respond }: AskProps<ElicitationRequest>) {
  const { server, message, requestedSchema } = request;
  // Worked out once, on the first render, so the fields keep matching the values below even if the
  // parent passes a new schema object.
  const [fields] = useState(() => schemaFields(requestedSchema));
  // Needs the fields above, since every value is stored under its field's name.
  const [values, setValues] = useState<Readonly<Record<string, FieldValue>>>(() =>
    Object.fromEntries(fields.map((field) => [field.name, fieldDefault(field, requestedSchema)])),
  );
  // Null as long as the values don't fit the schema, for example when a required number is missing
  // or an integer reads “2.5”.
  const content = collectElicitationContent(fields, values);
  const submit = (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and load a new page.
    event.preventDefault();
    if (content && !sending) respond({ action: "accept", content });
  };
  return (
    <AskCard title={`${server} asks for information`}>
      <p className="whitespace-pre-wrap">{message}</p>
      <form onSubmit={submit} className="flex flex-col gap-3">
        {fields.map((field) => (
          <FormField
            key={field.name}
            field={field}
            group={`${server}:${field.name}`}
            value={values[field.name] ?? ""}
            onChange={(value) => setValues((all) => ({ ...all, [field.name]: value }))}
          />
        ))}
        <div className="flex gap-2">
          <Button type="submit" size="sm" variant="primary" disabled={sending || !content}>
            Submit
          </Button>
          <Button size="sm" disabled={sending} onClick={() => respond({ action: "decline" })}>
            Decline
          </Button>
          <Button
            size="sm"
            variant="ghost"
            disabled={sending}
            onClick={() => respond({ action: "cancel" })}
          >
            Cancel
          </Button>
        </div>
      </form>
    </AskCard>
  );
}

interface FormFieldProps {
  field: SchemaField;
  /**
   * The inputs' shared name, by which the browser knows which radio buttons belong together. The
   * server's name in front keeps equally named fields of different connectors apart.
   */
  group: string;
  value: FieldValue;
  onChange: (value: FieldValue) => void;
}

/**
 * Picks the control by the field's kind: one checkbox, a list of options, or a text box. Some
 * tests use `field.kind` and not the unpacked `kind`, because that is what lets TypeScript narrow
 * `field` to the variant with `options` or `inputType`.
 */
function FormField({ field, group, value, onChange }: FormFieldProps) {
  const { kind, label, required, description } = field;
  const name = (
    <>
      {label}
      {!required && <span className="text-muted"> (optional)</span>}
    </>
  );
  // Anything but true counts as unticked, so the empty fallback value becomes true on the first
  // click.
  if (field.kind === "boolean") {
    return (
      <OptionRow
        type="checkbox"
        name={group}
        label={label}
        description={description}
        checked={value === true}
        onChange={() => onChange(value !== true)}
      />
    );
  }
  if (field.kind === "choice" || field.kind === "choices") {
    // A single choice is wrapped in a list, so that the options below can test for it in the same
    // way as for several.
    const picked = typeof value === "object" ? value : [value];
    const choose = (option: string) => {
      if (kind === "choice") return onChange(option);
      // Works as a toggle. With “a” and “b” picked, choosing “a” leaves the shorter list “b”,
      // which is the new value. Choosing “c” removes nothing, so it is added at the end. The list
      // is thus in the order of picking.
      const others = picked.filter((other) => other !== option);
      onChange(
        others.length < picked.length ? others.map(String) : [...others.map(String), option],
      );
    };
    return (
      <fieldset>
        <legend className="font-name">{name}</legend>
        {description && <p className="text-muted text-sm">{description}</p>}
        {field.options.map((option) => (
          <OptionRow
            key={option.value}
            type={kind === "choice" ? "radio" : "checkbox"}
            name={group}
            label={option.label}
            checked={picked.includes(option.value)}
            onChange={() => choose(option.value)}
          />
        ))}
      </fieldset>
    );
  }
  // A number field's value also stays the typed string, half-finished input included; it becomes a
  // number when the content is collected. The step “any” lets the browser accept fractions where
  // the field isn't an integer.
  const limits =
    field.kind === "text"
      ? { type: field.inputType, maxLength: field.maxLength }
      : {
          type: "number",
          step: kind === "integer" ? 1 : "any",
          min: field.minimum,
          max: field.maximum,
        };
  return (
    <Field label={name} description={description}>
      <TextInput
        {...limits}
        value={String(value)}
        onChange={({ target }) => onChange(target.value)}
      />
    </Field>
  );
}
