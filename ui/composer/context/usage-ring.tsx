/*
 * Draws a ring for one share of use and lets a right-click choose which: the context window or one
 * of the plan's windows. The choice is a key, held in state and also written to stored text, and
 * it is looked up among the current plan windows at each render. What the lookup finds feeds the
 * ring, its label and the checked menu item, so these agree with each other.
 */
import { type ComponentProps, useRef, useState } from "react";
import { type ProviderType, usePlanUsage } from "../../client/plan-usage.ts";
import { readStoredText, storeText } from "../../client/stored-text.ts";
import { Button } from "../../kit/button.tsx";
import { clampFraction } from "../../kit/fraction.ts";
import {
  MenuContent,
  MenuGroup,
  MenuGroupLabel,
  MenuRadioGroup,
  MenuRadioItem,
  MenuRoot,
} from "../../kit/menu.tsx";
import { ProgressRing } from "../../kit/progress-ring.tsx";
import { Tooltip } from "../../kit/tooltip.tsx";

export interface UsageRingProps extends ComponentProps<"button"> {
  /** How full the conversation's context window is. */
  fraction: number;
  provider: ProviderType | null;
  providerId: string | null | undefined;
  closeDetails: () => void;
}

const CONTEXT = "context";

/** How much is used: of the context window, or of the plan if the person prefers that. */
export function UsageRing(props: UsageRingProps) {
  // The caller's remaining button props are spread before the ring's own, so the label, size and
  // context menu handler set here win.
  const { fraction, provider, providerId, closeDetails, ...button } = props;
  // Each pair of provider and id has a stored choice of its own.
  const storageKey = `velmora.usageRing.${provider ?? CONTEXT}.${providerId ?? ""}`;
  const [shown, setShown] = useState(() => readStoredText(storageKey) ?? CONTEXT);
  const [isMenuOpen, setIsMenuOpen] = useState(false);
  const ring = useRef<HTMLSpanElement>(null);
  const { windows } = usePlanUsage(provider, providerId, { poll: true });

  // The chosen window may not be in the list, for instance while there are no windows yet. The
  // ring then falls back to the context window without overwriting the stored key, so the choice
  // applies again once its window appears.
  const window = windows.find(({ key }) => key === shown);
  const value = window ? clampFraction(window.usedPercent / 100) : fraction;
  const label = `${window?.name ?? "Context window"}: ${Math.round(value * 100)}% used`;
  return (
    <>
      <Tooltip
        content={`${label}. Right-click to choose what the circle shows.`}
        disabled={isMenuOpen}
        align="end"
      >
        <Button
          {...button}
          variant="ghost"
          size="sm"
          iconOnly
          aria-label={label}
          onContextMenu={(event) => {
            // Without this the browser's own menu would open over the ring's.
            event.preventDefault();
            closeDetails();
            setIsMenuOpen(true);
          }}
        >
          <ProgressRing ref={ring} aria-hidden value={value} />
        </Button>
      </Tooltip>
      <MenuRoot open={isMenuOpen} onOpenChange={setIsMenuOpen}>
        <MenuContent anchor={ring} side="top" align="end" aria-label="Circle display">
          <MenuRadioGroup
            value={window?.key ?? CONTEXT}
            onValueChange={(key: string) => {
              setShown(key);
              storeText(storageKey, key);
            }}
          >
            <MenuGroup>
              <MenuGroupLabel>Circle display</MenuGroupLabel>
              <MenuRadioItem value={CONTEXT}>Context window</MenuRadioItem>
              {windows.map(({ key, name }) => (
                <MenuRadioItem key={key} value={key}>
                  {name}
                </MenuRadioItem>
              ))}
            </MenuGroup>
          </MenuRadioGroup>
        </MenuContent>
      </MenuRoot>
    </>
  );
}
