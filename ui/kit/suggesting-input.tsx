import { useId } from "react";
import { TextInput, type TextInputProps } from "./text-input.tsx";

/** A line of text that may be anything, with a few values to choose from. */
export function SuggestingInput({
  suggestions,
  ...rest
}: TextInputProps & { suggestions: readonly string[] }) {
  const listId = useId();
  return (
    <>
      <TextInput {...rest} list={listId} />
      <datalist id={listId}>
        {suggestions.map((suggestion) => (
          <option key={suggestion} value={suggestion} />
        ))}
      </datalist>
    </>
  );
}
