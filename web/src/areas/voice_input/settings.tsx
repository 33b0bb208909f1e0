import { call } from "../../shared/call";
import { wordsFor } from "../../shared/errors";
import { fileSize } from "../../shared/formats";
import { systemsOwn, useMicrophones } from "../../shared/microphones";
import { Button, Choice, LongChoice, Row, useSetting } from "../../shared/parts";
import { sources, useSource } from "../../shared/source";
import { talkKey } from "../../shared/talk_key";
import { currentLocale, useTexts } from "../../shared/texts";
import { changeVisuals, listensByItself, visuals, type Visuals } from "../../shared/visuals";
import * as texts from "./texts";

interface Recognition {
    state: "missing" | "downloading" | "ready" | "failed";
    downloadedBytes: number;
    totalBytes: number;
    message: string;
}

/** What reads the player's voice; each language has its own. */
const recognition = sources((language: "zh" | "en") => ({
    ask: "companion_local_asr_get_status",
    args: { language },
    event: "tarn:gameflow-phase", // during a match it refuses
    every: 1000,
    running: ({ state }: Recognition) => state === "downloading",
}));

const Mode = () => {
    const t = useTexts(texts);
    const { value, failedAt, save } = useSetting(visuals);
    if (!value) return null;
    const change = (voiceInputMode: NonNullable<Visuals["voiceInputMode"]>) =>
        void save({ ...value, voiceInputMode }, () => changeVisuals({ voiceInputMode }));
    return (
        <Row group label={t.mode} note={t.modeNote} failed={failedAt()}>
            <Choice label={t.mode} options={t.modes} value={value.voiceInputMode ?? "push_to_talk"} change={change} />
        </Row>
    );
};

const Key = () => {
    const t = useTexts(texts);
    const { value: needsNone } = useSource(visuals, listensByItself);
    const { value, failure, save } = useSetting(talkKey);
    if (!value || needsNone) return null;
    const change = (combo: string) => {
        const payload = { op: "ptt_key", combo: combo === "none" ? "" : combo, expectedCombo: value.combo };
        void save({ combo: payload.combo }, () => call("coach_voice_control", { payload }));
    };
    // The reason comes with a report of all shortcuts, which the page for those shows.
    const isTaken = failure?.code.startsWith("shortcut_registry_invalid");
    const options = { V: "V", F8: "F8", "Ctrl+Alt+V": "Ctrl+Alt+V", none: t.noKey };
    return (
        <Row group label={t.key} note={t.keyNote} failed={isTaken ? t.keyTaken : failure && wordsFor(failure, { voice_key_changed: t.keyChanged })}>
            <Choice label={t.key} options={options} value={(value.combo || "none") as keyof typeof options} change={change} />
        </Row>
    );
};

const Microphone = () => {
    const t = useTexts(texts);
    const { microphones, chosen, choose } = useMicrophones();
    const options = [{ value: systemsOwn, text: t.systemsOwn }, ...microphones.map(({ key, label }) => ({ value: key, text: label }))];
    const isThere = options.some(({ value }) => value === chosen);
    return (
        <Row group tall label={t.microphone} note={microphones.length ? t.microphoneNote : t.microphonesLater}>
            <LongChoice label={t.microphone} value={isThere ? chosen : systemsOwn} options={options} change={choose} />
        </Row>
    );
};

const Download = () => {
    const t = useTexts(texts);
    const language = currentLocale() === "en-US" ? "en" : "zh";
    const { value, failure, again } = useSource(recognition(language));
    if (failure) return <Row group label={t.recognition} failed={wordsFor(failure, t.reasons)}>{null}</Row>;
    if (!value) return null;
    const { state, message, downloadedBytes, totalBytes } = value;
    const install = () => {
        // It answers when all is there; how it gets on, and why it failed, is in the state.
        void call("companion_local_asr_install", { language }).catch(() => {}).then(again);
        setTimeout(again, 300);
    };
    const notes = {
        missing: t.missing(fileSize(totalBytes)),
        downloading: t.downloading(fileSize(downloadedBytes), fileSize(totalBytes)),
        ready: t.ready,
        failed: undefined,
    };
    return (
        <Row group label={t.recognition} note={notes[state]} failed={state === "failed" && (t.reasons[message] ?? t.failed)}>
            {state === "missing" && <Button do={install}>{t.download}</Button>}
            {state === "failed" && <Button do={install}>{t.tryAgain}</Button>}
        </Row>
    );
};

export default () => (
    <>
        <Mode />
        <Key />
        <Microphone />
        <Download />
    </>
);
