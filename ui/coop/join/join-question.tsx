/*
 * Asks the invited person whose models should answer them and hands that choice to `onJoin`. Only
 * the choice is kept here; `joining` and `error` come from the page, which makes the call and so
 * knows how it went.
 */
import type { InviteMeta, ModelsChoice } from "@velmora/protocol/coop";
import { useState } from "react";
import { useAppInfo } from "../../client/app-info.ts";
import { possessive } from "../../conversation/coop/coop-texts.ts";
import { Button } from "../../kit/button.tsx";
import { SegmentedControl } from "../../kit/segmented-control.tsx";
import { JoinSessionHeader } from "./join-session-header.tsx";
import { JoinShareList } from "./join-share-list.tsx";

export interface JoinQuestionProps {
  /**
   * Null when the invite carries no details; `hostName` is then the page's fallback text.
   */
  meta: InviteMeta | null;
  hostName: string;
  joining: boolean;
  /**
   * The page passes undefined while joining, so an earlier failure disappears as soon as the next
   * attempt starts.
   */
  error: string | undefined;
  onJoin: (models: ModelsChoice) => void;
  onBack: () => void;
}

export function JoinQuestion(props: JoinQuestionProps) {
  const { meta, hostName, joining, error, onJoin, onBack } = props;
  // Survives a failed attempt, because the page keeps this component mounted through both "ask"
  // and "joining". Nothing is sent until Join is pressed.
  const [models, setModels] = useState<ModelsChoice>("host");
  // False until the app info has loaded, and the note on keys speaks of this computer in that
  // case.
  const isWeb = useAppInfo().data?.surface === "web";
  return (
    <>
      <JoinSessionHeader meta={meta} hostName={hostName} />
      <JoinShareList />
      <section className="flex flex-col items-start gap-2">
        <h2 className="font-name">Answer my messages with</h2>
        <SegmentedControl
          size="sm"
          aria-label="Answer my messages with"
          items={[
            { value: "host", label: `${possessive(hostName)} models` },
            { value: "own", label: "My models" },
          ]}
          value={models}
          onValueChange={setModels}
        />
        <p className="text-muted text-sm">
          {models === "host"
            ? `${hostName} pays for them, up to what they share each day.`
            : `You choose which of your models once you’re in. Your keys stay on ${isWeb ? "your Velmora server" : "this computer"}.`}
        </p>
      </section>
      {error && (
        <p role="alert" className="text-danger-text">
          {error}
        </p>
      )}
      <div className="flex justify-end gap-2">
        <Button variant="ghost" onClick={onBack}>
          Not now
        </Button>
        <Button variant="primary" loading={joining} onClick={() => onJoin(models)}>
          Join
        </Button>
      </div>
    </>
  );
}
