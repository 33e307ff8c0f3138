/*
 * Shows the kit's form fields, from labelled inputs to switches and checkboxes, with their error,
 * disabled and undecided looks. Most keep their own value. The exceptions are the model pickers,
 * which share one choice, and the note form, which shows what was last submitted.
 */
import { useState } from "react";
import { AutoGrowTextArea } from "../kit/auto-grow-text-area.tsx";
import { Checkbox } from "../kit/checkbox.tsx";
import { Combobox } from "../kit/combobox.tsx";
import { Field } from "../kit/field.tsx";
import { SearchField } from "../kit/search-field.tsx";
import { Select } from "../kit/select.tsx";
import { Switch } from "../kit/switch.tsx";
import { TextArea } from "../kit/text-area.tsx";
import { TextInput } from "../kit/text-input.tsx";
import { GalleryRow, GallerySection } from "./gallery-section.tsx";

/**
 * Includes the awkward cases on purpose: an option that can't be chosen, and a label long enough
 * to show how a list cuts or wraps it.
 */
const models = [
  { value: "qwen", label: "Qwen3 32B" },
  { value: "gemma", label: "Gemma 3 27B" },
  { value: "phi", label: "Phi-4 mini", disabled: true },
  { value: "long", label: "A model whose name is much longer than any list would like it to be" },
];

export function FieldsSection() {
  // Shared by two selects and the combobox, so a choice in one shows in the others at once. The
  // starting value has to be one of the values in `models`.
  const [model, setModel] = useState("gemma");
  // What the note field holds now, updated with each change.
  const [text, setText] = useState("");
  // The note as it was last submitted. After submitting "Hi" and typing on to "Hi you", the output
  // still reads "Hi" until the next submit.
  const [sent, setSent] = useState("");
  return (
    <GallerySection title="Fields">
      <Field label="Name" description="Shown to everybody on this server.">
        <TextInput placeholder="Mira" />
      </Field>
      <Field label="Address" error="This address isn't complete.">
        <TextInput defaultValue="http://" />
      </Field>
      <Field label="Model">
        <Select options={models} value={model} onValueChange={setModel} variant="field" />
      </Field>
      <Field label="Find a model">
        <Combobox
          options={models}
          value={model}
          onValueChange={setModel}
          empty="No model matches."
        />
      </Field>
      <Field label="Instructions">
        <TextArea rows={3} placeholder="Answer briefly." />
      </Field>
      <form
        className="flex flex-col gap-1"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew, which
          // would lose all state on it.
          event.preventDefault();
          // Copies the text and leaves the field as it is. An empty note is accepted too and
          // clears the output.
          setSent(text);
        }}
      >
        <AutoGrowTextArea
          aria-label="Note"
          placeholder="Grows with its text"
          value={text}
          onChange={(event) => setText(event.target.value)}
        />
        <output className="text-sm text-muted">{sent}</output>
      </form>
      <SearchField placeholder="Search settings" aria-label="Search settings" />
      <GalleryRow>
        <Switch aria-label="Keep loaded" defaultChecked />
        <Switch aria-label="Off" />
        <Switch aria-label="Small" size="sm" defaultChecked />
        <Switch aria-label="Closed" disabled />
        <Checkbox aria-label="Ticked" defaultChecked />
        <Checkbox aria-label="Some" indeterminate />
        <Checkbox aria-label="None" />
        <Select aria-label="Model, plain" options={models} value={model} onValueChange={setModel} />
        <Select aria-label="No choice yet" options={models} placeholder="Choose a model" />
      </GalleryRow>
    </GallerySection>
  );
}
