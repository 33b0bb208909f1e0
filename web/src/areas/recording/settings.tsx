import { useState } from "preact/hooks";
import { call, type Failure } from "../../shared/call";
import { wordsFor } from "../../shared/errors";
import { fileSize, gigabytes } from "../../shared/formats";
import { ActionRow, ask, Light, Notice, Row, Switch, useSetting } from "../../shared/parts";
import { source, useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { notices, useMakesVideos } from "./setup";
import { SetupRows } from "./setup_rows";
import { states, useRecordingState } from "./state";
import * as stateTexts from "./state_texts";
import * as texts from "./texts";

/** One at a time, in the program's order. The first one may switch recording off. */
const Notices = ({ makesVideos }: { makesVideos: boolean }) => {
    const t = useTexts(texts);
    const { value = [], again } = useSource(notices);
    const notice = value.find((name) => makesVideos || name !== "upgrade");
    const [failure, setFailure] = useState<Failure>();
    if (!notice) return null;
    const acknowledge = (disable: boolean) =>
        call("recording_acknowledge_notice", { notice, disable }).then(() => (setFailure(undefined), again()), setFailure);
    return (
        <Notice
            tone={notice === "upgrade" || notice === "firstRecording" ? "info" : "warning"}
            text={failure ? wordsFor(failure, t.refusals) : t.notices[notice]}
            action={notice === "upgrade" ? { text: t.switchOff, do: () => acknowledge(true) } : undefined}
            dismiss={() => acknowledge(false)}
        />
    );
};

interface AutoConfig {
    recordingEnabled?: boolean;
}
const automatic = source<AutoConfig | null>({
    ask: "settings_get_auto_config",
    event: "tarn:auto-config-updated",
    brings: "value",
    everyones: true,
});

const RecordMatches = () => {
    const t = useTexts(texts);
    const { value, failedAt, save } = useSetting(automatic);
    if (value === undefined) return null;
    const change = (recordingEnabled: boolean) =>
        save({ ...value, recordingEnabled }, () => call("settings_update_auto_config", { payload: { recordingEnabled } }));
    return (
        <Row label={t.record} failed={failedAt()}>
            <Switch on={value?.recordingEnabled !== false} change={change} />
        </Row>
    );
};

const State = () => {
    const t = useTexts(stateTexts);
    const { state: label } = useTexts(texts);
    const { value: wanted } = useSource(automatic, (config) => config?.recordingEnabled !== false);
    const state = useRecordingState();
    if (!state) return null;
    return (
        <Row group label={label}>
            <Light tone={states[state]}>{state === "disabled" && wanted ? t.paused : t.states[state]}</Light>
        </Row>
    );
};

interface Storage {
    totalBytes: number;
    sessionCount: number;
    availableFreeBytes: number | null;
}
const storage = source<Storage>({ ask: "recording_get_storage_stats", everyones: true });

const StorageTaken = () => {
    const t = useTexts(texts);
    const { value, failure } = useSource(storage);
    if (!value && !failure) return null;
    const free = value?.availableFreeBytes ?? null;
    return (
        <Row group label={t.storage} note={free === null ? undefined : t.free(gigabytes(free))} failed={failure && t.unreadable}>
            {value && <output>{t.taken(fileSize(value.totalBytes), value.sessionCount)}</output>}
        </Row>
    );
};

interface CleanUp {
    removedBytes: number;
    cleanedSessions: number;
    removed: { telemetryBytes: number };
}
const cleanUp = (payload: object) => call<CleanUp>("recording_cleanup_storage", { payload });

const MakeRoom = () => {
    const t = useTexts(texts);
    const begin = async () => {
        const { removedBytes, cleanedSessions, removed } = await cleanUp({ dryRun: true });
        if (!removedBytes) return t.nothing;
        const text = t.loses(fileSize(removedBytes), cleanedSessions, removed.telemetryBytes > 0);
        if (!(await ask({ title: t.question, text, yes: t.clear, danger: true }))) return undefined;
        const done = await cleanUp({});
        void storage.again();
        return t.freed(fileSize(done.removedBytes));
    };
    return <ActionRow label={t.makeRoom} note={t.makeRoomNote} action={{ text: t.clear, do: begin }} errors={t.refusals} />;
};

export default () => {
    const makesVideos = useMakesVideos();
    return (
        <>
            <Notices makesVideos={makesVideos} />
            {makesVideos && <RecordMatches />}
            {makesVideos && <State />}
            <SetupRows />
            <StorageTaken />
            <MakeRoom />
        </>
    );
};
