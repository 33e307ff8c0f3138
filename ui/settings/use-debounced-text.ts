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
  const underWay = useRef<{ text: string; saved: Promise<boolean> } | null>(null);

  /** A text that is on its way already isn't sent again. */
  const save = (text: string): Promise<boolean> => {
    if (underWay.current?.text === text) return underWay.current.saved;
    const saved = binding.set(text).then((worked) => {
      if (underWay.current?.saved === saved) underWay.current = null;
      if (!worked) setRefused(text);
      return worked;
    });
    underWay.current = { text, saved };
    return saved;
  };
  const saveTyped = useEffectEvent(() => {
    if (typed !== null && typed !== value && typed !== refused) void save(typed);
  });

  useEffect(() => {
    if (typed === null || typed === value || typed === refused) return;
    const timer = setTimeout(() => saveTyped(), delay);
    return () => clearTimeout(timer);
  }, [typed, value, refused, delay]);

  useEffect(() => () => saveTyped(), []);

  return {
    value: typed ?? value,
    onChange: (event: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
      setTyped(event.target.value),
    onFocus: () => {
      isFocused.current = true;
    },
    onBlur: async () => {
      isFocused.current = false;
      if (typed !== null && typed !== value) await save(typed);
      if (!isFocused.current) setTyped(null);
    },
  };
}
