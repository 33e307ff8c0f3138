/*
 * Asks where the agent should work, with the suggested folder in a field that can be edited before
 * agreeing. The folder lives in local state that typing and the desktop's folder picker both
 * change, and moving sends its trimmed value back with the permission. Refusing sends a plain
 * denial, or one with a message through the why-not field. Buttons and keys share the same
 * handlers, which therefore check for themselves whether an answer is already being sent.
 */
import { useState } from "react";
import { desktopBridge } from "../../client/platform.ts";
import { Button } from "../../kit/button.tsx";
import { Field } from "../../kit/field.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import { asRecord, asString } from "../steps/tool-call-input.ts";
import { AskButton, AskButtonBar, enterKeyCap, modKeyCap } from "./ask-buttons.tsx";
import { AskCard } from "./ask-card.tsx";
import type { AskProps } from "./ask-props.ts";
import { SayWhyButton, useWhyNot, WhyNotField, withWhyNotKeys } from "./why-not.tsx";

/** Asks whether the agent may go on in another folder, which the person may correct. */
export function ChangeDirectoryCard({ request, sending, respond }: AskProps) {
  const input = asRecord(request.input);
  const [host, from, reason] = [input.host, input.from, input.reason].map(asString);
  // Read from the request on the first render alone; after that the person's text stands. The
  // card's title follows it too, so clearing the field turns the question into “Choose a folder to
  // work in”.
  const [folder, setFolder] = useState(asString(input.path));
  const why = useWhyNot((message) => respond({ behavior: "deny", message }), sending);

  const stay = () => {
    if (!sending) respond({ behavior: "deny" });
  };
  // Reached by the button, by Enter in the field and by the modifier with Enter. The keys pass by
  // the button's disabled state, so a blank path such as “  ” has to be stopped here. When the
  // card's keyboard hook takes the modifier with Enter, it stops the event, and the field's own
  // Enter handler doesn't run as well.
  const move = () => {
    const path = folder.trim();
    if (!sending && path) respond({ behavior: "allow", path });
  };
  const browse = async () => {
    // Without a desktop bridge, or when nothing comes back from the picker, the text in the field
    // is kept.
    const picked = await desktopBridge?.folders.pick();
    if (picked) setFolder(picked);
  };
  // An explicit `noFolder` wins over `from`. With neither, this is empty and the field gets no
  // description.
  const now = input.noFolder === true ? "It has no folder yet" : from && `Now in ${from}`;

  return (
    <AskCard
      title={folder ? "Work in another folder?" : "Choose a folder to work in"}
      keys={withWhyNotKeys(why, {
        escape: stay,
        mod: move,
        // Digits typed into the path don't refuse the move, since the keyboard hook ignores digits
        // and letters in text fields.
        digit: (digit) => digit === 1 && stay(),
      })}
    >
      {reason && <p>{reason}</p>}
      <Field label={host ? `Folder on ${host}` : "Folder"} description={now || undefined}>
        <TextInput
          className="font-mono"
          autoCapitalize="off"
          autoComplete="off"
          spellCheck={false}
          placeholder={host ? "~/projects/app" : "/path/to/folder"}
          value={folder}
          onChange={({ target }) => setFolder(target.value)}
          onKeyDown={({ key }) => key === "Enter" && move()}
        />
      </Field>
      <WhyNotField why={why} sending={sending} />
      <AskButtonBar
        start={
          <>
            <AskButton label="Stay here" caps={["1", "Esc"]} disabled={sending} onClick={stay} />
            <SayWhyButton why={why} disabled={sending} />
          </>
        }
        end={
          <>
            {desktopBridge && !host && (
              <Button disabled={sending} onClick={browse}>
                Browse…
              </Button>
            )}
            <AskButton
              primary
              label="Move here"
              caps={[modKeyCap, enterKeyCap]}
              disabled={sending || !folder.trim()}
              onClick={move}
            />
          </>
        }
      />
    </AskCard>
  );
}
