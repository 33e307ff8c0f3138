/*
 * Edits a list of name and value pairs that the parent owns. Typing, adding and removing each
 * build a new list and hand it to the parent, and nothing is kept here. A pair has no id, so its
 * position identifies it.
 */
import { Plus, X } from "lucide-react";
import { Button } from "../../../kit/button.tsx";
import { IconButton } from "../../../kit/icon-button.tsx";
import { TextInput } from "../../../kit/text-input.tsx";

export interface PersonalPair {
  /**
   * Locked in the editor once the pair is saved, since the stored value is found by this name;
   * renaming means removing the pair and adding another.
   */
  name: string;
  value: string;
  /** It is stored, and stays as it is while its value is empty. */
  saved?: boolean;
}

interface PersonalPairsEditorProps {
  isProgram: boolean;
  /**
   * Order matters: edits and removals go by index.
   */
  pairs: readonly PersonalPair[];
  onChange: (pairs: readonly PersonalPair[]) => void;
}

/** The variables or headers of a person's own connector, whose values are all kept secret. */
export function PersonalPairsEditor({ isProgram, pairs, onChange }: PersonalPairsEditorProps) {
  const noun = isProgram ? "Variable" : "Header";
  const lower = noun.toLowerCase();
  // Copies the one pair and keeps the rest as they are. The `saved` mark survives typing, so a
  // stored pair with a new value is still marked, and whoever saves must look at the value as
  // well: empty means unchanged, anything else replaces it.
  const change = (index: number, part: Partial<PersonalPair>) =>
    onChange(pairs.map((pair, at) => (at === index ? { ...pair, ...part } : pair)));
  return (
    <div className="flex flex-col gap-2">
      <div className="flex items-center justify-between">
        <h3 className="text-md font-medium">{isProgram ? "Environment variables" : "Headers"}</h3>
        <Button
          size="sm"
          variant="ghost"
          leadingIcon={Plus}
          onClick={() => onChange([...pairs, { name: "", value: "" }])}
        >
          Add {lower}
        </Button>
      </div>
      {pairs.map(({ name, value, saved = false }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a pair has nothing else that stays the same
        <div key={index} className="flex items-center gap-1.5">
          <TextInput
            aria-label={`${noun} ${index + 1} name`}
            placeholder="Name"
            spellCheck={false}
            disabled={saved}
            value={name}
            onChange={(event) => change(index, { name: event.target.value })}
            className="flex-1"
          />
          <TextInput
            aria-label={`${noun} ${index + 1} value`}
            placeholder={saved ? "Unchanged" : isProgram ? "Value or $" + "{VAR}" : "Value"}
            type="password"
            autoComplete="off"
            value={value}
            onChange={(event) => change(index, { value: event.target.value })}
            className="flex-[1.6]"
          />
          <IconButton
            icon={X}
            label={`Remove ${lower} ${index + 1}`}
            onClick={() => onChange(pairs.filter((_, at) => at !== index))}
          />
        </div>
      ))}
      <p className="text-sm text-muted">
        Kept encrypted on the server, for you only.
        {isProgram && " $" + "{VAR} is filled in from your computer’s environment when it starts."}
      </p>
    </div>
  );
}
