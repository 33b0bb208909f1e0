import { call } from "../../shared/call";
import { roleNames } from "../../shared/champion_pool";
import { wordsFor } from "../../shared/errors";
import { dayAndTime, fileSize } from "../../shared/formats";
import { Row, Switch, useSetting } from "../../shared/parts";
import { source } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { sentMatches } from "./sent_matches";
import * as texts from "./texts";

interface Capture {
    captureId: string;
    role: string;
    updatedAtUnixMs: number;
    sizeBytes: number;
    inProgress: boolean;
}
interface Calibration {
    available: boolean;
    enabled: boolean;
    consentVersion: string;
    gameInProgress: boolean;
    captures: Capture[];
}

const command = "runtime_status_calibration";
const calibration = source<Calibration>({
    ask: command,
    args: { request: { action: "state" } },
    every: 10_000,
    running: ({ gameInProgress }) => gameInProgress,
});

const Kept = ({ capture }: { capture: Capture }) => {
    const t = useTexts(texts);
    const roles: Record<string, string | undefined> = useTexts(roleNames);
    const parts = [roles[capture.role], dayAndTime(capture.updatedAtUnixMs), fileSize(capture.sizeBytes)];
    if (capture.inProgress) parts[1] = t.beingKept;
    return <small>{parts.filter(Boolean).join(" · ")}</small>;
};

/** Whether matches are kept for checking the coach's judgement, and which of them are there. Only while they are sent. */
export const KeptForChecking = () => {
    const t = useTexts(texts);
    const { value, failure, save } = useSetting(calibration);
    if (!value?.available) return null;
    const change = (enabled: boolean) =>
        save({ ...value, enabled }, async () => {
            const request = { action: "configure", enabled, consentVersion: value.consentVersion };
            // A first no to this is one to sending matches as well.
            return call<Calibration>(command, { request }).finally(() => void sentMatches.again());
        });
    return (
        <>
            <Row label={t.check} note={t.checkNote} failed={failure && wordsFor(failure)}>
                <Switch on={value.enabled} change={change} />
            </Row>
            <Row group label={t.kept}>
                <output>
                    {value.captures.length ? value.captures.map((each) => <Kept key={each.captureId} capture={each} />) : t.noneKept}
                </output>
            </Row>
        </>
    );
};
