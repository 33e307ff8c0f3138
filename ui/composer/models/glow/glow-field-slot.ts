import { useEffect, useState } from "react";
import { UltracodeField } from "./ultracode-field.ts";

/** Holds the one field of an effort control, which is only made when it is needed. */
export class GlowFieldSlot {
  #field: UltracodeField | null = null;
  #isUnsupported = false;

  take(): UltracodeField | null {
    if (this.#field?.lost) this.release();
    if (!this.#field && !this.#isUnsupported) {
      const made = UltracodeField.create();
      if (made instanceof UltracodeField) this.#field = made;
      else this.#isUnsupported = made === "unsupported";
    }
    return this.#field;
  }

  release(): void {
    this.#field?.dispose();
    this.#field = null;
  }
}

export function useGlowField(): GlowFieldSlot {
  const [slot] = useState(() => new GlowFieldSlot());
  useEffect(() => () => slot.release(), [slot]);
  return slot;
}
