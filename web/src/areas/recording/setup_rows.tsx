import { useState } from "preact/hooks";
import { call, type Failure } from "../../shared/call";
import { wordsFor } from "../../shared/errors";
import { ActionRow, Button, OneOf, Row, Switch } from "../../shared/parts";
import { useTexts } from "../../shared/texts";
import { type Chosen, type Quality, useSetup } from "./setup";
import * as texts from "./setup_texts";

// What older versions offered shows only while it is chosen.
const offered = ["480p20", "720p30", "720p60", "1080p30", "1080p60", "source30", "source60"];

/** How matches are recorded, and where the videos go. */
export const SetupRows = () => {
    const t = useTexts(texts);
    const setup = useSetup();
    const [notPicked, setNotPicked] = useState<Failure>();
    if (!setup) return null;
    const { chosen, change, recommendation } = setup;
    const fault = (member: keyof Chosen) => {
        const failure = setup.failedAt(member);
        return failure && wordsFor(failure, t.refusals);
    };

    const pick = () =>
        call<{ canceled: boolean; directory: string }>("recording_pick_directory").then(({ canceled, directory }) => {
            setNotPicked(undefined);
            if (!canceled) void change({ directory });
        }, setNotPicked);
    const qualities = (Object.entries(t.qualities) as [Quality, string][])
        .filter(([value]) => offered.includes(value) || value === chosen.quality)
        .map(([value, text]) => ({ value, text: value === recommendation.quality ? t.recommended(text) : text }));
    const toggle = (member: "autoCleanup" | "audioEnabled" | "telemetryEnabled", label: string, note: string) => (
        <Row label={label} note={note} failed={fault(member)}>
            <Switch on={chosen[member]!} change={(on) => void change({ [member]: on })} />
        </Row>
    );

    return (
        <>
            {!setup.completed && (
                <ActionRow label={t.videos} note={setup.isDamaged ? t.damaged : t.noVideos} action={{ text: t.begin, do: setup.begin }} errors={t.refusals} />
            )}
            <Row group label={t.quality} failed={fault("quality")}>
                <OneOf label={t.quality} value={chosen.quality} options={qualities} change={(quality) => void change({ quality: quality as Quality })} />
            </Row>
            <Row
                group
                label={t.folder}
                note={chosen.directory || t.noFolder}
                failed={notPicked ? wordsFor(notPicked, t.refusals) : fault("directory")}
            >
                <Button do={pick}>{t.pick}</Button>
            </Row>
            <Row label={t.limit} note={t.limitNote} failed={fault("maxStorageGiB")}>
                <input
                    type="number"
                    class="field"
                    min="1"
                    max="4096"
                    value={chosen.maxStorageGiB}
                    onChange={(event) => void change({ maxStorageGiB: event.currentTarget.valueAsNumber || 0 })}
                />
            </Row>
            {toggle("autoCleanup", t.cleanUp, t.cleanUpNote)}
            {setup.audioCapabilities.processLoopbackSupported && toggle("audioEnabled", t.sound, t.soundNote)}
            {chosen.telemetryEnabled !== undefined && toggle("telemetryEnabled", t.data, t.dataNote)}
        </>
    );
};
