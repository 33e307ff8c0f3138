/*
 * Shows the kit's buttons in their variants, sizes and states, followed by icon buttons and
 * segmented controls. Rows that differ in one property are built by looping over a constant list,
 * and the rest are written out by hand. The only state is a loading flag that one row turns on and
 * off.
 */
import { ArrowUp, Bold, Code, Italic, MessageCircle, Plus, RefreshCw, Trash2 } from "lucide-react";
import { useState } from "react";
import { Button } from "../kit/button.tsx";
import { CopyButton } from "../kit/copy-button.tsx";
import { IconButton } from "../kit/icon-button.tsx";
import { Kbd } from "../kit/kbd.tsx";
import { SegmentedControl } from "../kit/segmented-control.tsx";
import { GalleryRow, GallerySection } from "./gallery-section.tsx";

/**
 * Each name serves as variant, key and visible label. `as const` keeps the names as literal types,
 * which a variant property that takes fixed names needs.
 */
const variants = ["primary", "secondary", "ghost", "danger", "brand"] as const;
/**
 * Used for both the text buttons and the icon buttons, so a size added here shows up in both rows.
 */
const sizes = ["xs", "sm", "md", "lg"] as const;

/**
 * Shared by all four segmented controls below, which are given no value to follow and so don't
 * affect each other. The third starts on "code", which has to match a value in this list.
 */
const places = [
  { value: "chat", label: "Chat", icon: MessageCircle },
  { value: "code", label: "Code", icon: Code },
] as const;

export function ButtonsSection() {
  // One flag drives two buttons: "Save and load" sets it, and "Check now" shows loading along with
  // it. No timer clears it, so the loading look can be studied until "Done" is clicked.
  const [loading, setLoading] = useState(false);
  return (
    <GallerySection title="Buttons">
      <GalleryRow>
        {variants.map((variant) => (
          <Button key={variant} variant={variant}>
            {variant}
          </Button>
        ))}
      </GalleryRow>
      <GalleryRow>
        {sizes.map((size) => (
          <Button key={size} size={size} leadingIcon={Plus}>
            Add {size}
          </Button>
        ))}
      </GalleryRow>
      <GalleryRow>
        <Button variant="primary" loading={loading} onClick={() => setLoading(true)}>
          Save and load
        </Button>
        <Button leadingIcon={RefreshCw} loading={loading}>
          Check now
        </Button>
        <Button variant="ghost" onClick={() => setLoading(false)}>
          Done
        </Button>
        <Button disabled>Disabled</Button>
        <Button variant="primary">
          Allow once <Kbd className="text-inherit">↵</Kbd>
        </Button>
      </GalleryRow>
      <GalleryRow>
        {sizes.map((size) => (
          <IconButton key={size} size={size} icon={Trash2} label={`Delete (${size})`} />
        ))}
        <IconButton icon={Bold} label="Bold" aria-pressed />
        <IconButton icon={Italic} label="Italic" variant="secondary" />
        <IconButton icon={ArrowUp} label="Send" variant="brand" size="md" />
        <IconButton icon={Plus} label="Floating" floating />
        <Button floating>Floating</Button>
        <CopyButton text="Hello" label="Copy greeting" />
      </GalleryRow>
      <GalleryRow>
        <SegmentedControl aria-label="Place" items={places} variant="icon" size="sm" />
        <SegmentedControl aria-label="Place, named" items={places} />
        <SegmentedControl aria-label="Place, small" items={places} size="xs" defaultValue="code" />
        <SegmentedControl aria-label="Place, closed" items={places} size="sm" disabled />
      </GalleryRow>
    </GallerySection>
  );
}
