import { type ChangeEvent, useEffect, useEffectEvent, useRef, useState } from "react";

export interface TextBinding {
  value: string;
  set: (text: string) => Promise<boolean>;
}

/**
 * Saves a text field while the person types, when they leave it, and when it goes away with its
 * dialog. What they typed stands until then, even if the value changes elsewhere or is refused;
 * afterwards the field shows what is stored.
 */
export function useDebouncedText(binding: TextBinding, delay = 800) {
  const { value } = binding;
  /** Null while nothing was typed: the field follows the stored value. */
  const [typed, setTyped] = useState<string | null>(null);
  const [refused, setRefused] = useState<string | null>(null);
  const isFocused = useRef(false);
  const saving = useRef<string | null>(null);

  const save = useEffectEvent(async (text: string) => {
    saving.current = text;
    const saved = await binding.set(text);
    if (saving.current === text) saving.current = null;
    if (!saved) setRefused(text);
  });
  const saveUnsaved = useEffectEvent(() => {
    if (typed !== null && typed !== value && typed !== saving.current && typed !== refused)
      void binding.set(typed);
  });

  useEffect(() => {
    if (typed === null || typed === value || typed === refused) return;
    const timer = setTimeout(() => void save(typed), delay);
    return () => clearTimeout(timer);
  }, [typed, value, refused, delay]);

  useEffect(() => () => saveUnsaved(), []);

  return {
    value: typed ?? value,
    onChange: (event: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
      setTyped(event.target.value),
    onFocus: () => {
      isFocused.current = true;
    },
    onBlur: async () => {
      isFocused.current = false;
      if (typed !== null && typed !== value && typed !== saving.current) {
        saving.current = typed;
        await binding.set(typed);
        saving.current = null;
      }
      if (!isFocused.current) setTyped(null);
    },
  };
}
