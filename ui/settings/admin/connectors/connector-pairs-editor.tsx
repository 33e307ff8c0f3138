/*
 * Edits a list of name and value pairs, with a lock on each that decides whether its value is kept
 * as a secret. The list belongs to the parent: adding, changing and removing each build a new
 * array and pass it to onChange. Whether a value is hidden follows from the pair itself, through
 * the same rules that the form uses when it saves.
 */
import { Lock, LockOpen, Plus, X } from "lucide-react";
import { Button } from "../../../kit/button.tsx";
import { IconButton } from "../../../kit/icon-button.tsx";
import { TextInput } from "../../../kit/text-input.tsx";
import { type ConnectorPair, hasReference, isSecretPair } from "./connector-form.ts";

interface ConnectorPairsEditorProps {
  noun: "Variable" | "Header";
  title: string;
  /** The connector is the person's own, whose values are all kept secret. */
  own?: boolean;
  /**
   * Pairs are told apart by their position only, so names may repeat or be empty while someone
   * types. Saving drops the nameless ones and keeps the last of each name.
   */
  pairs: readonly ConnectorPair[];
  error?: string;
  onChange: (pairs: readonly ConnectorPair[]) => void;
}

/** The variables or headers of a connector, of which some are secrets. */
export function ConnectorPairsEditor(props: ConnectorPairsEditorProps) {
  const { noun, title, own = false, pairs, error, onChange } = props;
  const lower = noun.toLowerCase();
  // Replaces one pair with a merged copy and keeps the others as they are, so a choice made with
  // the lock survives later typing.
  const change = (index: number, part: Partial<ConnectorPair>) =>
    onChange(pairs.map((pair, at) => (at === index ? { ...pair, ...part } : pair)));
  // Decides whether the note on encrypted storage appears. A value with a reference doesn't count,
  // as it is saved as it stands. An empty value does count, so the note can show before anything
  // is typed.
  const storesSecrets = pairs.some((pair) => isSecretPair(pair) && !hasReference(pair.value));

  return (
    <div className="flex flex-col gap-2">
      <div className="flex items-center justify-between">
        <h3 className="text-md font-medium">{title}</h3>
        <Button
          size="sm"
          variant="ghost"
          leadingIcon={Plus}
          onClick={() => onChange([...pairs, { name: "", value: "" }])}
        >
          Add {lower}
        </Button>
      </div>
      {pairs.map((pair, index) => {
        // Counts from 1 for screen readers: index 0 is "Header 1".
        const label = `${noun} ${index + 1}`;
        // A reference such as ${HOME} names a value rather than holding one. It stays readable,
        // and its lock is disabled.
        const refers = hasReference(pair.value);
        // For example, API_TOKEN with the value abc is hidden because of its name, and with
        // ${API_TOKEN} it is shown. A click on the lock stores the opposite as secret, and from
        // then on the name no longer decides. With own set everything is hidden, references
        // included, and there is no lock.
        const isHidden = own || (isSecretPair(pair) && !refers);
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a pair has nothing else that stays the same
          <div key={index} className="flex items-center gap-1.5">
            <TextInput
              aria-label={`${label} name`}
              placeholder="Name"
              spellCheck={false}
              value={pair.name}
              onChange={(event) => change(index, { name: event.target.value })}
              className="flex-1"
            />
            <TextInput
              aria-label={`${label} value`}
              placeholder={own ? "Value" : "Value or $" + "{secret:id}"}
              type={isHidden ? "password" : "text"}
              autoComplete="off"
              spellCheck={false}
              value={pair.value}
              onChange={(event) => change(index, { value: event.target.value })}
              className="flex-[1.6]"
            />
            {!own && (
              <IconButton
                icon={isHidden || pair.value.includes("${secret:") ? Lock : LockOpen}
                label={`Keep ${lower} ${index + 1} as a secret`}
                aria-pressed={isHidden}
                disabled={refers}
                onClick={() => change(index, { secret: !isHidden })}
              />
            )}
            <IconButton
              icon={X}
              label={`Remove ${lower} ${index + 1}`}
              onClick={() => onChange(pairs.filter((_, at) => at !== index))}
            />
          </div>
        );
      })}
      {own && pairs.length > 0 && (
        <p className="text-sm text-muted">Kept encrypted on the server, for you only.</p>
      )}
      {!own && storesSecrets && (
        <p className="text-sm text-muted">
          Locked values are stored encrypted in Keys & secrets; the connector only refers to them.
        </p>
      )}
      {error && <p className="text-sm text-danger-text">{error}</p>}
    </div>
  );
}
