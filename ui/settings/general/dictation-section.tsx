/*
 * Builds the dictation section from the server's dictation status and the account's role. Admins
 * get the server-wide controls: the on switch, the speech service and the download of the built-in
 * model. Once dictation is on, everybody gets language, hold to record and microphone. Server
 * settings go through `useServerSetting` and personal ones through `usePrefSetting`, while the
 * microphone has its own store.
 */
import {
  type BuiltinSpeechState,
  DICTATION_LANGUAGES,
  type DictationSource,
} from "@velmora/protocol/dictation";
import { useAccount } from "../../client/account-queries.ts";
import { useDictationStatus } from "../../client/dictation-queries.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useActionError } from "../../client/use-action-error.ts";
import { setMicrophoneId, useMicrophoneId } from "../../composer/dictation/microphone.ts";
import { useMicrophones } from "../../composer/dictation/use-microphones.ts";
import { Button } from "../../kit/button.tsx";
import { ProgressBar } from "../../kit/progress-bar.tsx";
import { Select } from "../../kit/select.tsx";
import { SelectSetting } from "../choice-setting.tsx";
import { SettingRow } from "../setting-row.tsx";
import { SettingsSection } from "../settings-section.tsx";
import { SwitchSetting } from "../switch-setting.tsx";
import { usePrefSetting } from "../use-pref-setting.ts";
import { useServerSetting } from "../use-server-setting.ts";

/** Speaking messages: for everybody how, for admins with what. */
export function DictationSection() {
  const { data: status } = useDictationStatus();
  const { account } = useAccount();
  const isAdmin = account?.role === "admin";
  // While dictation is off, only admins see the section, because they need the switch to turn it
  // on. Until the status has loaded, nobody sees it.
  if (!status || (!status.enabled && !isAdmin)) return null;
  // An admin with dictation off gets just the switch; another person with dictation on gets just
  // language, hold to record and microphone. The built-in model's row also needs `builtin` to be
  // present and supported here.
  const { enabled, sources, chosen, builtin } = status;
  return (
    <SettingsSection title="Dictation">
      {isAdmin && <DictationEnabledSetting />}
      {isAdmin && enabled && <DictationSourceSetting sources={sources} chosen={chosen} />}
      {isAdmin && enabled && builtin && builtin.state !== "unsupported" && (
        <DictationModelSetting model={builtin} />
      )}
      {enabled && (
        <>
          <DictationLanguageSetting />
          <HoldToRecordSetting />
          <MicrophoneSetting />
        </>
      )}
    </SettingsSection>
  );
}

function DictationEnabledSetting() {
  const setting = useServerSetting<boolean>(["dictation", "enabled"]);
  return <SwitchSetting id="dictation.enabled" setting={setting} unset />;
}

const detailClass = "mt-1 text-secondary text-sm";
/**
 * Option value that stands for "no choice of my own" in both the service and the language list. It
 * must not equal a real source id or language code, or the two options could not be told apart.
 */
const AUTO = "auto";

interface DictationSourceSettingProps {
  /**
   * The order counts: the first source is the one named in the "Automatic" option.
   */
  sources: readonly DictationSource[];
  /**
   * Id of the service an admin picked, or null when there is none. It may name a service that is
   * no longer in `sources`.
   */
  chosen: string | null;
}

/**
 * Shows a list of speech services, or advice on adding one when there are none. The value shown
 * comes from the status passed in, while changes are written through the server setting.
 */
function DictationSourceSetting({ sources, chosen }: DictationSourceSettingProps) {
  const setting = useServerSetting<string>(["dictation", "source"]);
  const [first] = sources;
  // With no source there is nothing to name as the automatic choice, so the row carries help text
  // and no list. The check also lets the code below treat `first` as defined.
  if (!first) {
    return (
      <SettingRow
        id="dictation.source"
        detail={
          <p className={detailClass}>
            None of the providers here offers speech-to-text yet. Add Mistral (live words as you
            speak), OpenAI, Groq, ElevenLabs or Deepgram under Providers or Media, or a local
            Whisper server such as Speaches with a speech-to-text model typed in.
          </p>
        }
      />
    );
  }
  // A source labelled `Whisper` from provider `Groq` reads "Whisper · Groq".
  const nameOf = ({ label, provider }: DictationSource) => `${label} · ${provider}`;
  // False both when nothing was chosen and when the chosen service is gone. Both show "Automatic",
  // but only the second adds the error, which is why `chosen` is tested again there.
  const isKnown = sources.some(({ id }) => id === chosen);
  return (
    <SelectSetting
      id="dictation.source"
      setting={{
        ...setting,
        value: chosen && isKnown ? chosen : AUTO,
        // Choosing "Automatic" clears the setting, so the word `auto` is never stored as if it
        // were a source id.
        set: (value) => (value === AUTO ? setting.clear() : setting.set(value)),
      }}
      unset={AUTO}
      options={[
        { value: AUTO, label: `Automatic (${nameOf(first)})` },
        ...sources.map((source) => ({
          value: source.id,
          label: nameOf(source) + (source.live ? " · live" : ""),
        })),
      ]}
      {...(chosen &&
        !isKnown && {
          error:
            "The service chosen is no longer set up: dictation uses the automatic choice until you choose another.",
        })}
    />
  );
}

/**
 * Decimal megabytes, rounded: 52,400,000 bytes give "52 MB", and anything under 500,000 gives "0
 * MB". The default covers a download whose total is not known yet.
 */
const megabytes = (bytes = 0) => `${Math.round(bytes / 1_000_000)} MB`;

/** The speech model that comes with the app, which is fetched when somebody first needs it. */
function DictationModelSetting({ model }: { model: BuiltinSpeechState }) {
  // Holds the error of the request started by the button. It is shown ahead of the failure that
  // the model's state reports, since `??` only falls through to `failure` when there is no such
  // error.
  const { error, run } = useActionError();
  // `received` counts from 0 until a figure arrives. With 30 MB of 120 MB the bar stands at 0.25;
  // without a total it stays at 0, which avoids dividing by a missing or zero number.
  const { state, received = 0, total } = model;
  // Has an entry for every state so that the lookup by `state` always finds one. Null means no
  // detail line: a failure is told through the row's error, and the parent leaves out this row for
  // an unsupported model.
  const details = {
    ready: "Downloaded. It runs here, for everyone who dictates.",
    downloading: `Downloading: ${megabytes(received)} of ${megabytes(total)}.`,
    missing: `Not downloaded yet (${megabytes(model.bytes)}). The first dictation downloads it, or download it now.`,
    failed: null,
    unsupported: null,
  };
  // False in every other state, which leaves the row without an error.
  const failure = state === "failed" && `The download failed: ${model.error ?? "unknown error"}`;
  const detail = details[state];
  return (
    <SettingRow
      id="dictation.model"
      error={error ?? failure}
      detail={detail && <p className={detailClass}>{detail}</p>}
    >
      {state === "downloading" && (
        <ProgressBar
          aria-label="Download progress"
          value={total ? received / total : 0}
          className="w-32"
        />
      )}
      {(state === "failed" || state === "missing") && (
        <Button size="sm" onClick={() => run(() => rpcClient.call("dictation.prepare", {}))}>
          {state === "failed" ? "Try again" : "Download now"}
        </Button>
      )}
    </SettingRow>
  );
}

function DictationLanguageSetting() {
  const setting = usePrefSetting<string>(["dictation", "language"]);
  // Renames `code` to `value`, the field the select expects; "Auto" is put in front of the
  // protocol's languages below.
  const languages = DICTATION_LANGUAGES.map(({ code, label }) => ({ value: code, label }));
  return (
    <SelectSetting
      id="prefs.dictation.language"
      setting={setting}
      unset={AUTO}
      options={[{ value: AUTO, label: "Auto" }, ...languages]}
    />
  );
}

function HoldToRecordSetting() {
  const setting = usePrefSetting<boolean>(["dictation", "holdToRecord"]);
  return <SwitchSetting id="prefs.dictation.holdToRecord" setting={setting} unset />;
}

/**
 * Stands for the system's default microphone in the list, since the store keeps that choice as
 * null and an option needs a string value.
 */
const SYSTEM = "system";

/** Each computer has its own. */
function MicrophoneSetting() {
  const { defaultLabel, list } = useMicrophones();
  // Comes from the microphone store and not from `usePrefSetting`, unlike the other personal
  // settings in this section.
  const chosen = useMicrophoneId();
  // True when every name is a numbered placeholder, such as "Microphone 1" and "Microphone 2"; a
  // single real name makes it false. Browsers hold back device names until microphone access is
  // granted, hence the hint. The length check is needed because `every` is true for an empty list.
  const hidesNames = list.length > 0 && list.every(({ label }) => /^Microphone \d+$/.test(label));
  // A chosen microphone that is not in the list, perhaps because it is unplugged, is shown as the
  // system default. The stored id is left as it is, so the choice shows again if a device with
  // that id returns.
  return (
    <SettingRow
      id="dictation.microphone"
      detail={
        hidesNames && (
          <p className={detailClass}>Their names show once you have dictated here once.</p>
        )
      }
    >
      {(label) => (
        <Select
          {...label}
          variant="field"
          options={[
            { value: SYSTEM, label: defaultLabel ?? "System default" },
            ...list.map(({ id, label }) => ({ value: id, label })),
          ]}
          value={list.some(({ id }) => id === chosen) ? (chosen ?? SYSTEM) : SYSTEM}
          onValueChange={(id) => setMicrophoneId(id === SYSTEM ? null : id)}
          className="max-w-full"
        />
      )}
    </SettingRow>
  );
}
