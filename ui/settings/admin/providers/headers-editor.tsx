/*
 * Edits a list of header names and values that belongs to the parent. It keeps no state: each
 * edit, addition or removal builds a new array and hands it to onChange, and the inputs show the
 * change once the parent passes that array back. Nothing is checked here, so rows that are empty
 * or share a name are passed on as they are, and the error text comes from outside.
 */
import { Plus, X } from "lucide-react";
import { Button } from "../../../kit/button.tsx";
import { IconButton } from "../../../kit/icon-button.tsx";
import { TextInput } from "../../../kit/text-input.tsx";
import type { HeaderRow } from "./provider-form.ts";

/**
 * The arrays are readonly because the parent's state must not be changed in place.
 */
interface HeadersEditorProps {
  headers: readonly HeaderRow[];
  onChange: (headers: readonly HeaderRow[]) => void;
  error?: string;
}

/** Headers that go along with each request to a server. */
export function HeadersEditor({ headers, onChange, error }: HeadersEditorProps) {
  // Replaces one field of one row and keeps the other rows as the same objects. With rows A and B,
  // change(1, { value: "x" }) gives A and a copy of B with the new value. Rows are found by
  // position, as names may be empty or repeated. That also works for the React keys: after a
  // removal the later rows move up, and their inputs take the right text from the properties.
  const change = (index: number, part: Partial<HeaderRow>) =>
    onChange(headers.map((row, at) => (at === index ? { ...row, ...part } : row)));
  return (
    <div className="flex flex-col gap-2">
      <div className="flex items-center justify-between">
        <h3 className="text-md font-medium">Custom headers</h3>
        <Button
          size="sm"
          variant="ghost"
          leadingIcon={Plus}
          onClick={() => onChange([...headers, { name: "", value: "" }])}
        >
          Add header
        </Button>
      </div>
      {headers.map((row, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a row has nothing else that stays the same
        <div key={index} className="flex items-center gap-2">
          <TextInput
            aria-label={`Header ${index + 1} name`}
            placeholder="Name"
            spellCheck={false}
            value={row.name}
            onChange={(event) => change(index, { name: event.target.value })}
            className="flex-1"
          />
          <TextInput
            aria-label={`Header ${index + 1} value`}
            placeholder={"Value or $" + "{secret:id}"}
            spellCheck={false}
            value={row.value}
            onChange={(event) => change(index, { value: event.target.value })}
            className="flex-2"
          />
          <IconButton
            icon={X}
            label="Remove header"
            onClick={() => onChange(headers.filter((_, at) => at !== index))}
          />
        </div>
      ))}
      {error && <p className="text-sm text-danger-text">{error}</p>}
    </div>
  );
}
