import { useEffect, useState } from "preact/hooks";
import { call, type Failure } from "../../shared/call";
import { fileSize, percent } from "../../shared/formats";
import { Button, Row } from "../../shared/parts";
import type { Action } from "../../shared/parts/button";
import { source, useSource } from "../../shared/source";
import { update, type UpdateStatus as Status } from "../../shared/update";
import { useTexts } from "../../shared/texts";
import * as texts from "./version_texts";

const duringMatch = "update_deferred_during_match";
interface Answer {
    status: Status;
    deferred?: boolean;
}

const version = source<string>({ ask: "runtime_get_app_version", everyones: true });

/** What a command says of the update, whether or not it did what the player wants. */
const askFor = (command: string): Promise<Status> =>
    call<Answer>(command).then(
        ({ status, deferred }) => ({ ...status, deferred }),
        ({ code, answer }: Failure) =>
            code === "update_not_available" ? { type: "not-available" } : ((answer as Answer | undefined)?.status ?? { type: "error" }),
    );

const restart = (downloaded: Status): Promise<Status> =>
    call("runtime_restart_app").then(
        () => ({ type: "installing" }),
        ({ code }: Failure) => (code === duringMatch ? { ...downloaded, deferred: true } : { type: "refused" }),
    );

const amountOf = ({ downloaded = 0, contentLength }: Status) =>
    contentLength ? percent(Math.min(1, downloaded / contentLength)) : fileSize(downloaded);

interface View {
    note?: string;
    failed?: string;
    action?: Action;
}

const viewOfStatus = (status: Status, t: typeof texts.zh, show: (next: Promise<Status>) => void): View => {
    const look = { text: t.look, do: () => show(askFor("runtime_check_for_updates")) };
    const ofSight = status.updateKind === "component";
    const to = status.version ?? "";
    switch (status.type) {
        case "idle":
            return { action: look }; // nobody has asked yet
        case "not-available":
            return { note: t.upToDate, action: look };
        case "available":
            return {
                note: [ofSight ? t.sightAvailable : t.available(to), status.body].filter(Boolean).join("\n"),
                action: { text: t.download, do: () => show(askFor("runtime_install_update")) },
            };
        case "downloading":
            return { note: t.downloading(amountOf(status)) };
        case "downloaded":
            return { note: t.downloaded(to), action: { text: t.restart, do: () => show(restart(status)) } };
        case "installing":
            return { note: t.installing };
        case "component-installed":
            return { note: t.sightInstalled };
        case "error":
            return { failed: t.failed, action: look };
        case "refused":
            return { failed: t.cannotInstall, action: look };
    }
    return {}; // updates don't come from here
};

/** What has to wait for the match's end doesn't come by itself then: he asks for it again. */
const viewOf: typeof viewOfStatus = (status, t, show) => {
    const view = viewOfStatus(status, t, show);
    return status.deferred || status.message === duringMatch ? { note: t.notDuringMatch, action: view.action } : view;
};

export const Version = () => {
    const t = useTexts(texts);
    const { value: running } = useSource(version);
    const { value: told } = useSource(update);
    const [answered, setAnswered] = useState<Status>();
    const [busy, setBusy] = useState(false);
    useEffect(() => setAnswered(undefined), [told]); // news is newer than an answer
    if (!running) return null;

    const show = (next: Promise<Status>) => {
        setBusy(true);
        void next.then(setAnswered).finally(() => setBusy(false));
    };
    const { note, failed, action } = viewOf(answered ?? told ?? { type: "" }, t, show);
    return (
        <Row group label={t.version} note={note} failed={failed}>
            <output>{running}</output>
            {action && (
                <Button disabled={busy} do={action.do}>
                    {action.text}
                </Button>
            )}
        </Row>
    );
};
