/*
 * Draws the field for a server's memory in gigabytes, with a short summary of the present value
 * and a note on how it is used. The text is held by the parent, which also supplies the error. For
 * servers other than Ollama the field stays editable and only the description changes, to say that
 * the budget has no effect on them yet.
 */
import { Field } from "../../../kit/field.tsx";
import { TextInput } from "../../../kit/text-input.tsx";

interface MemoryBudgetProps {
  isOllama: boolean;
  /**
   * Kept as text, so that unfinished input such as "2." isn't altered while typing. Spaces alone
   * count as empty: "  " shows "Server defaults", and " 24 " shows "24 GB available". Only the
   * summary is trimmed; onChange gets the text as typed.
   */
  value: string;
  onChange: (value: string) => void;
  error?: string;
}

/** The memory into which the contexts of a server's models are fitted. */
export function MemoryBudget({ isOllama, value, onChange, error }: MemoryBudgetProps) {
  return (
    <section
      aria-label="Memory budget"
      className="flex flex-col gap-3 rounded-lg border border-border p-3.5"
    >
      <div className="flex flex-wrap justify-between gap-2">
        <h3 className="font-name">Memory budget</h3>
        <span className="text-sm text-muted">
          {value.trim() ? `${value.trim()} GB available` : "Server defaults"}
        </span>
      </div>
      <Field
        label="Available VRAM (GB)"
        description={
          isOllama
            ? "Automatically balances each model’s context against available memory. On Apple Silicon, use available unified memory."
            : "Automatic memory-based context is currently supported for Ollama only. Other servers keep their reported context limits; configure context and GPU memory on the server itself."
        }
        error={error}
      >
        <TextInput
          inputMode="decimal"
          placeholder="Optional, e.g. 24"
          value={value}
          onChange={(event) => onChange(event.target.value)}
        />
      </Field>
      <details className="text-sm text-muted">
        <summary>How allocation works</summary>
        <p className="mt-1.5">
          Weight size and KV cache determine the estimate, with runtime headroom reserved. Missing
          metadata keeps the server default. Model-specific context overrides take priority. Saving
          refreshes the model list; this does not change server concurrency or GPU offloading.
        </p>
      </details>
    </section>
  );
}
