/*
 * Draws the message box and brings together typing, dictation, completion, suggestions and the
 * handle for the page around it. A read-only box is just a notice; otherwise WritableComposer
 * holds the text and the caret. Changes made by code go through `edit`, which also places the
 * caret after the next render, while typing sets the state directly. Enter, the send button and
 * dictation all end in `submit`, which runs a command, hands the words to `onSubmit` or leaves
 * them in the box. Keys go to dictation first, then to the page, the suggestion, the completion
 * list and finally Escape and Enter.
 */
import type { ModelInfo } from "@velmora/protocol/models";
import { Telescope, X } from "lucide-react";
import {
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { matchesShortcut, useShortcut } from "../client/shortcuts.ts";
import { useIsActiveCell } from "../client/split-cell.ts";
import type { Attachments } from "../client/use-attachments.ts";
import { useDraftText } from "../client/use-draft-text.ts";
import { useWindowShortcut } from "../client/use-window-shortcut.ts";
import type { AnswerWithOption } from "../conversation/coop/answer-with-groups.ts";
import type { ComposerHandle } from "../conversation/outbox/composer-handle.ts";
import type { SendOptions } from "../conversation/outbox/outbox-actions.ts";
import { Button } from "../kit/button.tsx";
import { classNames } from "../kit/class-names.ts";
import { IconButton } from "../kit/icon-button.tsx";
import type { AddMenuChoices } from "./add-menu/add-menu-choices.ts";
import { ComposerAddMenu } from "./add-menu/composer-add-menu.tsx";
import { AttachmentTile } from "./attachments/attachment-tile.tsx";
import { QuotedText } from "./attachments/quoted-text.tsx";
import { useComposerCompletion } from "./completion/use-composer-completion.tsx";
import { type ComposerCommand, commandCall } from "./composer-command.ts";
import { ComposerText } from "./composer-text.tsx";
import { DictationControl } from "./dictation/dictation-control.tsx";
import { DictationNotice } from "./dictation/dictation-notices.tsx";
import { HeardText } from "./dictation/heard-text.tsx";
import { ListeningIndicator } from "./dictation/listening-indicator.tsx";
import { useComposerDictation } from "./dictation/use-composer-dictation.ts";
import { SendStopButton } from "./send-stop-button.tsx";
import { withAppended, withMention, withText } from "./text-edits.ts";

export interface MessageComposerProps extends AddMenuChoices {
  ref?: RefObject<ComposerHandle | null>;
  /** `new` is the box of a conversation that hasn't begun. */
  variant: "new" | "reply";
  attachments: Attachments;
  /**
   * Gets the trimmed text, which is empty when only a file is sent.
   */
  onSubmit: (text: string, options?: SendOptions) => void;
  /** A reply is being written. */
  streaming: boolean;
  onStop?: () => void;
  /** Without it the text lives only as long as the box. */
  draftKey?: string | null;
  /** The model that will answer. */
  model?: ModelInfo | undefined;
  /** Sending needs no model here. */
  anyModel?: boolean;
  commands?: readonly ComposerCommand[];
  /** The folder whose files and skills can be named. */
  workspaceId?: string | undefined;
  /**
   * An empty list counts as none: the completion then gets neither the models nor the callback for
   * choosing one.
   */
  answerModels?: readonly AnswerWithOption[];
  placeholder?: string;
  suggestion?: string | null;
  /**
   * Runs after dictation and before the box's own keys. Calling `preventDefault` on the event
   * claims the key, and the box then does nothing more with it.
   */
  onKeyDown?: (event: KeyboardEvent<HTMLTextAreaElement>) => void;
  onTyping?: () => void;
  above?: ReactNode;
  /** A question that waits for the person, at the top of the box. */
  dock?: ReactNode;
  /** Why this person can't write here. */
  readOnly?: string | null;
  temporary?: boolean;
  compact?: boolean;
  autoFocus?: boolean;
  footerStart?: ReactNode;
  footerCenter?: ReactNode;
  footerEnd?: ReactNode;
}

/** The one message box of the app. */
export function MessageComposer(props: MessageComposerProps) {
  const { above, dock, readOnly } = props;
  // The hooks live in WritableComposer, so this early return skips none of them. A box that turns
  // read-only unmounts that component, and with it go a running dictation and the model chosen for
  // the next message. Null and an empty string both mean writable.
  if (readOnly) {
    return (
      <div className="relative flex flex-col gap-2">
        {above}
        {dock}
        <p role="status" className="rounded-xl border bg-surface px-4 py-3 text-secondary">
          {readOnly}
        </p>
      </div>
    );
  }
  return <WritableComposer {...props} />;
}

function WritableComposer(props: MessageComposerProps) {
  const { variant, attachments, model, commands = [], answerModels = [] } = props;
  const { streaming, onStop, draftKey = null, compact = false, workspaceId } = props;
  const [text, setText] = useDraftText(draftKey);
  const [caret, setCaret] = useState(text.length);
  const [answerWith, setAnswerWith] = useState<AnswerWithOption | null>(null);
  const area = useRef<HTMLTextAreaElement>(null);
  const fileInput = useRef<HTMLInputElement>(null);

  /** Where the caret goes once the changed text is drawn. */
  const nextCaret = useRef<number | null>(null);
  /** What the box will say once all edits are drawn: several can come at once. */
  const newest = useRef(text);
  // Writes the ref at once, because the state changes only with the next render. Two appends in a
  // row therefore build on each other: the second reads `newest` with the first already in it,
  // where `text` would still be the old value and the first would be lost.
  const edit = (next: string, at: number) => {
    newest.current = next;
    setText(next);
    setCaret(at);
    nextCaret.current = at;
  };
  // Runs after every render. It brings `newest` up to date with typing, which doesn't go through
  // `edit`. The selection is touched only when an edit left a caret behind, and that is cleared
  // afterwards, so that later renders don't pull the caret back or take the focus.
  useLayoutEffect(() => {
    newest.current = text;
    if (nextCaret.current === null) return;
    area.current?.focus();
    area.current?.setSelectionRange(nextCaret.current, nextCaret.current);
    nextCaret.current = null;
  });

  // There is no dependency list, so the handle is renewed with each render. The functions that add
  // to the text start from `newest.current` and not from `text`, since they may be called several
  // times before the box is drawn again.
  useImperativeHandle(props.ref, () => {
    const set = ({ text: next, caret: at }: { text: string; caret: number }) => edit(next, at);
    return {
      setText: (next) => set(withText(next)),
      append: (added) => set(withAppended(newest.current, added)),
      mention: (path) => set(withMention(newest.current, path)),
      focus: () => area.current?.focus(),
    };
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another draft is another place to write in
  useEffect(() => {
    // A dialog keeps the focus unless this box stands inside it. Without an open dialog around the
    // focused element, the box takes the focus on mount and whenever the draft changes.
    const dialog = document.activeElement?.closest('[role="dialog"]');
    // Pages may come late: what the person types into a dialog by then isn't a message.
    if (props.autoFocus && (!dialog || dialog.contains(area.current))) area.current?.focus();
  }, [draftKey]);

  // `submit` is a const declared further down, so it is wrapped: naming it directly here would
  // throw, while the arrow reads it only when dictation ends. The finished text comes as an
  // argument because `text` in this render doesn't hold the dictated words yet.
  const dictation = useComposerDictation({ text, area, edit, submit: (next) => submit(next) });
  const { written } = dictation;
  const hasFile = attachments.items.some(({ status }) => status === "ready");
  // Takes the message as an argument, since the button asks about the text with the heard words
  // and `submit` about the one it was given. A ready file is enough without words, but an upload
  // under way blocks sending. Streaming isn't looked at, so Enter can submit while a reply is
  // being written.
  const canSend = (message: string) =>
    (model !== undefined || Boolean(props.anyModel)) &&
    !attachments.uploading &&
    (message.trim() !== "" || hasFile);
  // Commands come first and skip `canSend`, so they run without a model and during an upload. If
  // the message is neither a command nor sendable, nothing is cleared and the words stay in the
  // box.
  const submit = (message: string) => {
    const call = commandCall(message, commands);
    if (call) {
      // Cleared before the command runs: if the command writes into the box through the handle,
      // its edit comes later and wins. The other way round, this line would wipe it.
      edit("", 0);
      call.command.run?.(call.args);
    } else if (canSend(message)) {
      // The page takes the words over, and gives them back when they couldn't be sent.
      edit("", 0);
      // The choice holds for one message. The next line still sees it, because setting the state
      // doesn't change the constant of this render.
      setAnswerWith(null);
      props.onSubmit(message.trim(), answerWith ? { answerWith: answerWith.value } : undefined);
    }
  };

  const completion = useComposerCompletion({
    text,
    caret,
    commands,
    workspaceId,
    models: answerModels.length ? answerModels : undefined,
    onModel: answerModels.length ? setAnswerWith : undefined,
    onChange: edit,
  });
  // Offered only for an empty box with no reply being written and nobody dictating. The same value
  // serves as the placeholder and as what Tab puts in.
  const suggestion = !text && !streaming && !dictation.anchor ? (props.suggestion ?? null) : null;

  // The order matters: each step that takes a key keeps it from those below. During dictation no
  // key gets past the first line, so Enter there ends the dictation and sends its words instead of
  // submitting `text` without them.
  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (dictation.onKeyDown(event)) return;
    props.onKeyDown?.(event);
    if (event.defaultPrevented) return;
    const { key, shiftKey } = event;
    const isComposing = event.nativeEvent.isComposing;
    if (key === "Tab" && !shiftKey && !isComposing && suggestion) {
      event.preventDefault();
      edit(suggestion, suggestion.length);
      return;
    }
    // The completion is asked even while an input method is composing, but nothing below is.
    // Otherwise the Enter that confirms a composed word would send the message.
    if (completion.onKeyDown(event) || isComposing) return;
    // Escape stops the reply only when the box is empty, so it can't do so in the middle of
    // writing.
    if (key === "Escape" && streaming && onStop && !text) {
      event.preventDefault();
      onStop();
    }
    // Shift+Enter is left to the text area, which breaks the line. Plain Enter never does, even
    // when `submit` finds nothing to send.
    if (key === "Enter" && !shiftKey) {
      event.preventDefault();
      submit(text);
    }
  };

  const isActiveCell = useIsActiveCell();
  const uploadBinding = useShortcut("upload");
  // Each mounted box listens on the window, so in a split view only the one in the active cell may
  // open its file picker.
  useWindowShortcut((event) => {
    if (!isActiveCell || !matchesShortcut(uploadBinding, event)) return;
    event.preventDefault();
    fileInput.current?.click();
  });

  // Stands beside the send button in a new conversation and in the footer of a reply. Choosing a
  // skill replaces the whole text and puts the caret behind the space: `plan` becomes `/plan `,
  // six characters, with the caret at 4 + 2 = 6.
  const addMenu = (
    <>
      <ComposerAddMenu
        connectors={props.connectors}
        research={props.research}
        imageModel={props.imageModel}
        onAddFolder={props.onAddFolder}
        workspaceId={workspaceId}
        onUpload={() => fileInput.current?.click()}
        onSkill={(name) => edit(`/${name} `, name.length + 2)}
      />
      {props.research?.on && (
        <Button
          size="sm"
          variant="ghost"
          aria-pressed
          leadingIcon={Telescope}
          title="Research is on: each message searches broadly and cites sources"
          onClick={() => props.research?.onChange(false)}
          className="text-interactive-text"
        >
          Research
        </Button>
      )}
    </>
  );
  // Judged by `written`, so heard words enable the button before they are part of `text`. During
  // dictation a press goes through `stop`, which waits for the final words and then calls `submit`
  // itself.
  const sendButton = (
    <>
      <SendStopButton
        variant={variant}
        compact={compact}
        streaming={streaming}
        canSend={canSend(written)}
        canRun={commandCall(written, commands) !== null}
        onSend={() => (dictation.anchor ? dictation.stop({ send: true }) : submit(text))}
        onStop={onStop}
      />
      {dictation.isAvailable && <DictationControl dictation={dictation} />}
    </>
  );
  const placeholder =
    suggestion ?? props.placeholder ?? (variant === "new" ? "How can I help you today?" : "Reply");

  return (
    <div className="relative">
      {props.above && <div className="absolute inset-x-0 bottom-full">{props.above}</div>}
      <DictationNotice dictation={dictation} />
      {completion.list}
      <div
        className={classNames(
          "@container rounded-xl border border-strong bg-surface shadow-composer focus-within:border-stronger",
          props.temporary && "border-dashed shadow-none",
          compact ? "p-1.5" : "p-2",
        )}
      >
        {props.dock && <div className="max-h-[60vh] overflow-y-auto">{props.dock}</div>}
        {answerWith && (
          <div className="flex items-center gap-1 px-2 pb-1 text-sm text-secondary">
            {answerWith.label} · {answerWith.group}
            <IconButton
              size="xs"
              icon={X}
              label={`Don’t ask ${answerWith.label}`}
              onClick={() => setAnswerWith(null)}
            />
          </div>
        )}
        {(attachments.quotes.length > 0 || attachments.items.length > 0) && (
          <div className="flex gap-2 overflow-x-auto p-1 pb-2">
            {attachments.quotes.map((quote, index) => (
              <QuotedText
                key={quote}
                text={quote}
                onRemove={() => attachments.removeQuote(index)}
              />
            ))}
            {attachments.items.map((item) => (
              <AttachmentTile
                key={item.key}
                attachment={item}
                model={model}
                onRemove={() => attachments.remove(item.key)}
              />
            ))}
          </div>
        )}
        <div className="flex items-end gap-1">
          <ComposerText
            ref={area}
            text={text}
            placeholder={placeholder}
            suggestion={suggestion}
            tall={variant === "new"}
            overlay={dictation.anchor && <HeardText {...dictation} anchor={dictation.anchor} />}
            attributes={completion.attributes}
            onKeyDown={onKeyDown}
            onCaret={setCaret}
            onFiles={(files) => attachments.add(files)}
            onText={(next, at) => {
              // Doesn't use `edit`: `nextCaret` stays null, and the layout effect leaves the
              // selection of somebody typing alone. Blank text isn't reported as typing.
              setText(next);
              setCaret(at);
              if (next.trim()) props.onTyping?.();
            }}
          />
          {variant === "reply" && sendButton}
        </div>
        {variant === "new" && (
          <div className="mt-1 flex items-center gap-1">
            {addMenu}
            <span className="flex-1" />
            {sendButton}
          </div>
        )}
        <div className="mt-1 flex min-h-7 items-center gap-1 @max-[21rem]:flex-wrap">
          {variant === "reply" && addMenu}
          {props.footerStart}
          <span className="min-w-0 flex-1 truncate text-center text-muted text-sm narrow:invisible">
            {props.footerCenter}
          </span>
          {(dictation.phase === "starting" || dictation.phase === "listening") && (
            <ListeningIndicator levels={dictation.engine.levels} />
          )}
          <div className="ml-auto flex min-w-0 items-center gap-1">{props.footerEnd}</div>
        </div>
      </div>
      <input
        ref={fileInput}
        type="file"
        multiple
        hidden
        onChange={({ target }) => {
          // Copied into an array first, because resetting the value below empties the input's
          // selection.
          attachments.add([...(target.files ?? [])]);
          // The same file can be chosen again.
          target.value = "";
        }}
      />
    </div>
  );
}
