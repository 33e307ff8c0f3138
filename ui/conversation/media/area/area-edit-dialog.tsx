/*
 * A full-window editor in which the person marks an area of a picture, with pointer or keyboard,
 * and describes the change. Editor holds the tool, brush size and instruction, while
 * useMaskPainting holds the strokes and useBrush turns input into changes of them. The painting
 * exists once PaintingArea has reported its picture through onPicture. Submitting turns the
 * strokes into a PNG, hands it to onSubmit with the text, and closes the dialog when that
 * succeeds.
 */
import { Dialog as Kit } from "@base-ui/react/dialog";
import { Brush, Eraser, Trash2, Undo2, X } from "lucide-react";
import { type FormEvent, useId, useRef, useState } from "react";
import { toast } from "sonner";
import { toastError } from "../../../client/toast-error.ts";
import { Button } from "../../../kit/button.tsx";
import { IconButton } from "../../../kit/icon-button.tsx";
import { ModalBackdrop } from "../../../kit/modal-backdrop.tsx";
import { SegmentedControl } from "../../../kit/segmented-control.tsx";
import { TextInput } from "../../../kit/text-input.tsx";
import { BRUSH_SIZES } from "./mask-geometry.ts";
import { PaintingArea } from "./painting-area.tsx";
import { useBrush } from "./use-brush.ts";
import { useMaskPainting } from "./use-mask-painting.ts";

export interface AreaEditDialogProps {
  src: string;
  alt: string;
  onClose: () => void;
  /** With what the area should become, and a PNG that is white where the picture is to change. */
  onSubmit: (instruction: string, mask: Blob) => Promise<void>;
}

const tools = [
  { value: "paint", label: "Brush", icon: Brush },
  { value: "erase", label: "Eraser", icon: Eraser },
] as const;

/** The person paints over a part of a picture and says what it should become. */
export function AreaEditDialog(props: AreaEditDialogProps) {
  return (
    <Kit.Portal>
      <ModalBackdrop />
      <Editor {...props} />
    </Kit.Portal>
  );
}

/**
 * Stands inside the portal, which drops its content once the dialog has closed, so the next
 * opening starts with no strokes, an empty instruction and the default tool.
 */
function Editor({ src, alt, onClose, onSubmit }: AreaEditDialogProps) {
  // Receives the focus when the dialog opens, so that the arrow keys and Space work on the picture
  // at once.
  const area = useRef<HTMLDivElement>(null);
  const help = useId();
  // Set when the picture can't be shown; a message then takes the place of the painting area for
  // as long as the editor is open.
  const [isMissing, setIsMissing] = useState(false);
  const [tool, setTool] = useState<"paint" | "erase">("paint");
  // A step on the scale from 1 to 100, not pixels. By brushDiameter, 12 on a mask of 1000 by 800
  // gives 0.12 × 800 × 0.4 = 38.4 pixels.
  const [brushSize, setBrushSize] = useState<number>(BRUSH_SIZES.start);
  const [instruction, setInstruction] = useState("");
  const [isSubmitting, setIsSubmitting] = useState(false);
  const { painting, undoable, screen, start, change } = useMaskPainting();
  // The brush can change its size too, so it shares the state of the slider and the two stay in
  // step.
  const brush = useBrush({
    ...{ painting, change, brushSize },
    erase: tool === "erase",
    onBrushSize: setBrushSize,
  });

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // Spaces around the text don't count: " a red door " is sent as "a red door", and spaces alone
    // send nothing.
    const text = instruction.trim();
    if (!painting || !text || isSubmitting) return;
    // A stroke that can be undone doesn't prove that something is marked, since the eraser can
    // have removed it again. The mask itself is therefore asked, and without a file the two causes
    // get different messages.
    const { isEmpty, file } = await painting.png();
    if (!file) {
      toast.error(
        isEmpty
          ? "Paint over the part you want changed first."
          : "The marked area could not be made into an image.",
      );
      return;
    }
    // Set after the checks, so that the early returns above don't leave the button loading.
    setIsSubmitting(true);
    try {
      await onSubmit(text, file);
      // Reached when onSubmit has resolved. If it rejects, the dialog stays open with strokes and
      // text in place, and the person can try again.
      onClose();
    } catch (error) {
      toastError(error);
    } finally {
      // Runs after success and failure alike; without it a failed attempt would block the next one
      // at the check above.
      setIsSubmitting(false);
    }
  };

  return (
    <Kit.Popup
      initialFocus={area}
      className="app-no-drag fixed inset-0 z-(--vm-layout-z-modal) flex flex-col bg-background outline-none transition-[opacity,scale] duration-160 data-ending-style:scale-98 data-ending-style:opacity-0 data-starting-style:scale-98 data-starting-style:opacity-0"
    >
      <header className="flex items-start gap-4 px-5 pt-4 pb-3 narrow:px-3">
        <div className="min-w-0 flex-1">
          <Kit.Title className="text-lg font-semibold">Change an area</Kit.Title>
          <Kit.Description id={help} className="mt-0.5 text-muted narrow:sr-only">
            Paint over the part you want changed, then say what it should become. With the keyboard:
            arrow keys move the brush, Space paints, Shift with an arrow paints while it moves.
          </Kit.Description>
        </div>
        <IconButton icon={X} iconSize="md" label="Close" tooltip="none" onClick={onClose} />
      </header>
      <div className="min-h-0 flex-1 px-5 py-1 narrow:px-3">
        {isMissing ? (
          <p role="alert" className="grid size-full place-items-center text-muted">
            This image is no longer available.
          </p>
        ) : (
          <PaintingArea
            ref={area}
            {...{ src, alt, painting, screen, brush }}
            onPicture={start}
            onMissing={() => setIsMissing(true)}
            describedBy={help}
          />
        )}
        <span role="status" className="sr-only">
          {brush.said}
        </span>
      </div>
      <footer className="flex flex-wrap items-center gap-x-4 gap-y-2 px-5 pt-3 pb-5 narrow:px-3 narrow:pb-3">
        <SegmentedControl aria-label="Tool" items={tools} value={tool} onValueChange={setTool} />
        <input
          type="range"
          aria-label="Brush size"
          aria-valuetext={`${brushSize} of ${BRUSH_SIZES.max}`}
          min={BRUSH_SIZES.min}
          max={BRUSH_SIZES.max}
          value={brushSize}
          onChange={(event) => setBrushSize(event.currentTarget.valueAsNumber)}
          className="w-32 accent-(--vm-interactive) narrow:min-w-0 narrow:flex-1"
        />
        <div className="flex">
          <IconButton
            icon={Undo2}
            label="Undo"
            size="md"
            disabled={undoable === 0}
            onClick={() => change((mask) => mask.undo())}
          />
          <IconButton
            icon={Trash2}
            label="Clear"
            size="md"
            disabled={undoable === 0}
            onClick={() => change((mask) => mask.clear())}
          />
        </div>
        <form onSubmit={submit} className="flex min-w-72 flex-1 gap-2 narrow:min-w-full">
          <TextInput
            aria-label="What the marked area should become"
            placeholder="What should it become? For example: a red door"
            maxLength={2000}
            value={instruction}
            onChange={(event) => setInstruction(event.currentTarget.value)}
            className="flex-1"
          />
          <Button
            type="submit"
            variant="primary"
            loading={isSubmitting}
            disabled={!painting || undoable === 0 || !instruction.trim()}
          >
            Generate
          </Button>
        </form>
      </footer>
    </Kit.Popup>
  );
}
