/*
 * Shows the effort level on a button and opens a popover with a slider to change it. Three values
 * decide what is seen: the stored effort from the props, `pending` while a change is being saved,
 * and `preview` while the thumb is dragged. The button follows the first two, and the popover's
 * name, warning and help follow the preview as well. The slider reports back through `setPreview`
 * and `commit`, and the parent does the storing in `onChange`.
 */
import { effortChoices, recommendedEffort, shownEffort } from "@velmora/protocol/effort";
import type { Effort, ModelInfo } from "@velmora/protocol/models";
import type { Mode } from "@velmora/protocol/settings";
import { CircleHelp, TriangleAlert } from "lucide-react";
import { useId, useRef, useState } from "react";
import {
  matchesShortcut,
  shortcutAriaKeys,
  shortcutLabel,
  useShortcut,
} from "../../client/shortcuts.ts";
import { useIsActiveCell } from "../../client/split-cell.ts";
import { useWindowShortcut } from "../../client/use-window-shortcut.ts";
import { Button } from "../../kit/button.tsx";
import { classNames } from "../../kit/class-names.ts";
import { Icon } from "../../kit/icon.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { Popover } from "../../kit/popover.tsx";
import { Switch } from "../../kit/switch.tsx";
import { Tooltip } from "../../kit/tooltip.tsx";
import { EffortLevelName } from "./effort-level-name.tsx";
import { EffortSlider } from "./effort-slider.tsx";
import { effortHelp, effortLabel, effortWarning, featuredEffort } from "./effort-texts.ts";
import { useGlowField } from "./glow/glow-field-slot.ts";
import { UltracodeGlow } from "./glow/ultracode-glow.tsx";

export interface EffortControlProps {
  model: ModelInfo | undefined;
  mode: Mode;
  effort: Effort | null;
  /**
   * May return a promise. The chosen level is shown until it settles, then the `effort` prop
   * counts again.
   */
  onChange: (level: Effort) => unknown;
  /** Whether Ultracode may be offered. */
  ultracode?: boolean;
  thinking?: boolean;
  onThinkingChange?: (on: boolean) => void;
}

/** How hard the model works, and what that means with this very model. */
export function EffortControl(props: EffortControlProps) {
  const { model, mode, onChange, ultracode = true, thinking = true, onThinkingChange } = props;
  const [isOpen, setIsOpen] = useState(false);
  const [preview, setPreview] = useState<Effort | null>(null);
  const [pending, setPending] = useState<Effort | null>(null);
  // Numbers the changes, so that one which settles late can tell that a newer one has been made. A
  // ref is enough, as nothing drawn depends on it.
  const commits = useRef(0);
  const thinkingId = useId();
  const glow = useGlowField();
  const binding = useShortcut("effort");
  const isActiveCell = useIsActiveCell();

  const levels = effortChoices(model, mode, { ultracode });
  // Used for opening and closing alike, so a preview left by an unfinished drag never outlives the
  // popover.
  const openChanged = (open: boolean) => {
    setIsOpen(open);
    setPreview(null);
  };
  useWindowShortcut((event) => {
    // With fewer than two levels there is nothing to choose. The key is then left alone instead of
    // being swallowed, and the button is disabled by the same rule.
    if (levels.length < 2 || !isActiveCell || !matchesShortcut(binding, event)) return;
    event.preventDefault();
    openChanged(true);
  });

  const shown = shownEffort(pending ?? props.effort, model, mode, { ultracode });
  // Has to stay below all the hooks, which must run in every render even when the control draws
  // nothing.
  if (!levels.length || !shown) return null;
  const displayed = preview ?? shown;
  const name = effortLabel(model, displayed);
  const warning = effortWarning(model, displayed);
  const help = effortHelp(model, displayed, mode);
  const featured = featuredEffort(model, levels);

  // The level is set as pending before the first await, in the same event that ends the drag, so
  // the thumb doesn't jump back to the stored level. With two quick changes, the first settles as
  // number 1 while the counter is at 2 and leaves `pending` alone; the second finds 2 and clears
  // it.
  const commit = async (level: Effort) => {
    const commit = ++commits.current;
    setPending(level);
    // A failed change falls back to what is stored; whoever made it tells why.
    await Promise.resolve(onChange(level)).catch(() => {});
    if (commits.current === commit) setPending(null);
  };

  // Taken from `shown` and not from `displayed`, so the button keeps its label and its warning
  // while the thumb is dragged over other levels.
  const shownWarning = effortWarning(model, shown);
  const keys = shortcutLabel(binding);
  const trigger = (
    <Button
      variant="ghost"
      size="sm"
      disabled={levels.length < 2}
      title={isOpen ? undefined : `Effort${keys ? `  ${keys}` : ""}`}
      aria-label={`Effort: ${effortLabel(model, shown)}${shownWarning ? ", high usage" : ""}`}
      aria-keyshortcuts={shortcutAriaKeys(binding)}
      className={shown === featured ? "text-pro" : "text-secondary"}
    >
      {effortLabel(model, shown)}
      {shownWarning && <Icon icon={TriangleAlert} className="size-3.5 text-warning-text" />}
    </Button>
  );

  // Needs a model whose reasoning can be toggled and somebody to handle the change. It goes by the
  // displayed level, so the switch already disappears while the thumb is dragged onto one of these
  // three.
  const hasThinkingSwitch =
    model?.capabilities.reasoning === "toggle" &&
    onThinkingChange !== undefined &&
    !["xhigh", "max", "ultracode"].includes(displayed);
  return (
    <Popover
      trigger={trigger}
      open={isOpen}
      onOpenChange={openChanged}
      side="top"
      align="end"
      aria-label="Effort"
      className="w-[220px]"
    >
      <div className="flex h-6 items-center gap-1.5">
        <span className="text-secondary">Effort</span>
        <EffortLevelName
          name={name}
          rank={levels.indexOf(displayed)}
          featured={displayed === featured}
        >
          {warning && (
            <Tooltip content={warning}>
              <span className="inline-flex text-warning-text">
                <Icon icon={TriangleAlert} className="size-3.5" label={warning} />
              </span>
            </Tooltip>
          )}
        </EffortLevelName>
        <span className="flex-1" />
        <Tooltip delay={200} content={<HelpText name={name} help={help} />}>
          <IconButton
            size="xs"
            icon={CircleHelp}
            label="About effort"
            tooltip="none"
            className="pointer-coarse:hidden"
          />
        </Tooltip>
      </div>
      <div className="mt-2 flex justify-between text-muted text-xs" dir="ltr">
        <span>Faster</span>
        <span>Smarter</span>
      </div>
      <EffortSlider
        levels={levels}
        value={shown}
        label={(level) => effortLabel(model, level)}
        recommended={recommendedEffort(model, mode) ?? undefined}
        onPreview={setPreview}
        onCommit={commit}
        overlay={featured ? (isAtEnd) => <UltracodeGlow lit={isAtEnd} slot={glow} /> : undefined}
      />
      <p className="mt-2 hidden text-secondary text-sm pointer-coarse:block">{help}</p>
      {hasThinkingSwitch && (
        <div className={classNames("mt-2 flex items-center gap-2 border-t border-subtle pt-2")}>
          <span id={thinkingId}>Thinking</span>
          <span className="flex-1 text-muted text-sm">Recommended</span>
          <Switch
            size="sm"
            aria-labelledby={thinkingId}
            checked={thinking}
            onCheckedChange={onThinkingChange}
          />
        </div>
      )}
    </Popover>
  );
}

function HelpText({ name, help }: { name: string; help: string }) {
  return (
    <span className="block w-60 whitespace-normal">
      <b className="block font-name">{name}</b>
      {help}
    </span>
  );
}
