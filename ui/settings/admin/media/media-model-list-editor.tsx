/*
 * Edits a list of model or deployment names, with one text field to add and a button beside each
 * name to remove it. The list belongs to the parent and is replaced by a new array on each change;
 * only the text not yet added is kept here. Enter and the Add button both go through `add`.
 */
import { X } from "lucide-react";
import { useState } from "react";
import { Button } from "../../../kit/button.tsx";
import { IconButton } from "../../../kit/icon-button.tsx";
import { TextInput } from "../../../kit/text-input.tsx";

interface MediaModelListEditorProps {
  areDeployments: boolean;
  models: readonly string[];
  onChange: (models: readonly string[]) => void;
  error?: string;
}

/** Models of services that don't list theirs. */
export function MediaModelListEditor(props: MediaModelListEditorProps) {
  const { areDeployments, models, onChange, error } = props;
  // Text left here without being added isn't part of the draft, so it is neither tested nor saved.
  const [text, setText] = useState("");
  const add = () => {
    const name = text.trim();
    if (!name) return;
    // Names serve as React keys and removal filters by value, so a name already listed isn't added
    // twice. The comparison is case-sensitive, and the field is emptied either way.
    if (!models.includes(name)) onChange([...models, name]);
    setText("");
  };
  return (
    <div className="flex flex-col gap-1.5">
      <h3 className="text-md font-medium">{areDeployments ? "Deployments" : "Models"}</h3>
      {models.length > 0 && (
        <ul className="flex flex-col">
          {models.map((model) => (
            <li key={model} className="flex items-center gap-2">
              <span className="min-w-0 flex-1 truncate font-mono text-sm" title={model}>
                {model}
              </span>
              <IconButton
                icon={X}
                label={`Remove ${model}`}
                tooltip="none"
                onClick={() => onChange(models.filter((each) => each !== model))}
              />
            </li>
          ))}
        </ul>
      )}
      <div className="flex gap-2">
        <TextInput
          aria-label={areDeployments ? "Deployment name to add" : "Model id to add"}
          placeholder={areDeployments ? "Deployment name" : "Model id"}
          autoComplete="off"
          spellCheck={false}
          invalid={error !== undefined}
          value={text}
          onChange={(event) => setText(event.target.value)}
          onKeyDown={(event) => {
            if (event.key !== "Enter") return;
            // Without this, Enter would submit the surrounding form and save the provider instead
            // of adding the name.
            event.preventDefault();
            add();
          }}
          className="flex-1 font-mono text-sm"
        />
        <Button onClick={add}>Add</Button>
      </div>
      {error && <p className="text-sm text-danger-text">{error}</p>}
    </div>
  );
}
