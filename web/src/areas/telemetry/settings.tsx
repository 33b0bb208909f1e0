import { wordsFor } from "../../shared/errors";
import { ActionRow, ask, Button, Row, State, Switch, useSetting } from "../../shared/parts";
import { open } from "../../shared/router";
import { source, useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { KeptForChecking } from "./calibration";
import { canBeSent, type SentMatches, sentMatches, tell } from "./sent_matches";
import * as texts from "./texts";

interface Setup {
    settings?: { telemetryEnabled?: boolean };
}
const recording = source<Setup>({ ask: "recording_get_setup", event: "tarn:auto-config-updated", everyones: true });

/** The recording's own switch decides too. */
const NotKept = () => {
    const t = useTexts(texts);
    const { value } = useSource(recording);
    if (value?.settings?.telemetryEnabled !== false) return null;
    return (
        <Row group label={t.notKept} note={t.notKeptNote}>
            <Button do={() => open("/settings/recording")}>{t.toRecording}</Button>
        </Row>
    );
};

const SendMatches = ({ value }: { value: SentMatches }) => {
    const t = useTexts(texts);
    const { failure, save } = useSetting(sentMatches);
    const change = (enabled: boolean) =>
        save({ ...value, enabled }, () => tell({ action: "setEnabled", enabled, source: "settings" }));
    return (
        <Row
            label={t.send}
            note={value.channel === "beta" ? t.sentUntilSwitchedOff : t.sent}
            failed={failure && wordsFor(failure, t.notSwitched)}
        >
            <Switch on={value.enabled} change={change} />
        </Row>
    );
};

const DeleteAll = () => {
    const t = useTexts(texts);
    const begin = async () => {
        if (!(await ask({ title: t.question, text: t.loses, yes: t.delete, danger: true }))) return undefined;
        await tell({ action: "deleteMine" }).finally(() => void sentMatches.again());
        return t.deleted;
    };
    return <ActionRow label={t.deleteAll} note={t.deleteNote} action={{ text: t.delete, do: begin }} errors={t.notDeleted} />;
};

const Sent = () => {
    const t = useTexts(texts);
    const { value, failure, again } = useSource(sentMatches);
    if (value)
        return (
            <>
                <SendMatches value={value} />
                <NotKept />
                <Row group label={t.soFar} note={value.pendingCount ? t.waiting(value.pendingCount) : undefined}>
                    <output>{t.matches(value.uploadedCount)}</output>
                </Row>
                <DeleteAll />
                {value.channel === "beta" && <KeptForChecking />}
            </>
        );
    if (!failure)
        return (
            <Row group label={t.send}>
                <State kind="loading" text={t.asking} />
            </Row>
        );
    if (failure.code === "game_telemetry_unavailable")
        return (
            <Row group label={t.send} note={t.signedOut}>
                <Button do={() => open("/settings/account")}>{t.signIn}</Button>
            </Row>
        );
    return (
        <Row group label={t.send} failed={wordsFor(failure, t.unread)}>
            <Button do={again}>{t.tryAgain}</Button>
        </Row>
    );
};

/** Matches sent: which of them, and all that the player can do about it. */
export default () => {
    const t = useTexts(texts);
    if (canBeSent) return <Sent />;
    return (
        <Row group label={t.send} note={t.noService}>
            {null}
        </Row>
    );
};
