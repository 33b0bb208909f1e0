import { useState } from "preact/hooks";
import { client } from "../../main/connection";
import { call, type Failure } from "../../shared/call";
import { wordsFor } from "../../shared/errors";
import { ActionRow, Choice, LongChoice, Row, useSetting } from "../../shared/parts";
import { source, useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { recognition, type WindowMode } from "./recognition";
import * as texts from "./texts";
import * as windowTexts from "./window_texts";

interface RunningClients {
    /** `region` is short, like "EUW"; "UNKNOWN" if it isn't known. */
    clients: { id: string; region: string; selected: boolean }[];
}
const runningClients = source<RunningClients>({ ask: "runtime_list_lcu_clients", event: "tarn:lcu-diagnostic", everyones: true });

/** Which of several running clients counts. A single one does without being asked, unless it stands in for a chosen one. */
const RunningClient = () => {
    const t = useTexts(texts);
    const { value, failure, save } = useSetting(runningClients);
    const { value: mustChoose = false } = useSource(client, ({ status }) => status === "selection_required");
    const clients = value?.clients ?? [];
    if (clients.length < 2 && !(mustChoose && clients.length)) return null;

    const use = (candidateId: string) =>
        save({ clients: clients.map((each) => ({ ...each, selected: each.id === candidateId })) }, async () => {
            await call("runtime_select_lcu_client", { candidateId });
            return call<RunningClients>("runtime_list_lcu_clients");
        });
    const sameRegion = (region: string) => clients.filter((each) => each.region === region);
    const options = clients.map((each) => {
        const name = each.region === "UNKNOWN" ? t.unknownServer : each.region;
        const alike = sameRegion(each.region);
        return { value: each.id, text: alike.length > 1 ? `${name} · ${alike.indexOf(each) + 1}` : name };
    });
    return (
        <Row group tall label={t.client} note={t.clientNote} failed={failure && wordsFor(failure, t.clientRefusals)}>
            <LongChoice label={t.client} value={clients.find(({ selected }) => selected)?.id ?? ""} options={options} change={use} />
        </Row>
    );
};

type Region = "auto" | "cn" | "global";

interface ClientChoice {
    mode: Region;
    /** Empty while the program finds the client by itself. */
    pathOverride: string;
    pathValidation: { code: string };
}
const clientChoice = source<ClientChoice>({
    ask: "settings_get_lcu_region_mode",
    event: "tarn:lcu-region-mode-updated",
    brings: "value",
    everyones: true,
});

interface Folder {
    path: string;
    selected: boolean;
    isRunning: boolean;
    recommended: boolean;
}
const foundFolders = source<{ candidates: Folder[] }>({
    ask: "settings_list_lcu_install_candidates",
    event: "tarn:lcu-region-mode-updated",
    everyones: true,
});

const save = (payload: object) => call<ClientChoice>("settings_save_lcu_region_mode", { payload });

const findByItself = "";

/** The found folders, and the chosen one also if nothing is there. */
const shownFolders = (found: readonly Folder[], chosen: string) => {
    const known = found.find(({ path }) => path === chosen) ?? found.find(({ selected }) => selected);
    if (!chosen || known) return { folders: found, value: chosen && known!.path };
    return { folders: [{ path: chosen, selected: true, isRunning: false, recommended: false }, ...found], value: chosen };
};

const ClientFolder = () => {
    const t = useTexts(texts);
    const { value, failure, save: change } = useSetting(clientChoice);
    const { value: found } = useSource(foundFolders);
    const [notPicked, setNotPicked] = useState<Failure>();
    if (!value || !found) return null;

    const use = (pathOverride: string) => {
        setNotPicked(undefined);
        const wanted = { ...value, pathOverride, pathValidation: { code: "ok" } };
        return change(wanted, () => save({ pathOverride: pathOverride || null, reconnect: true }));
    };
    const pick = () =>
        call<{ canceled: boolean; path: string }>("settings_pick_lcu_install_path", { payload: {} }).then(
            ({ canceled, path }) => (canceled ? undefined : use(path)),
            setNotPicked,
        );

    const { folders, value: chosen } = shownFolders(found.candidates, value.pathOverride);
    const marks = ({ isRunning, recommended }: Folder) => [isRunning && t.running, recommended && t.recommended].filter(Boolean).join(" · ");
    const fault = t.faults[value.pathValidation.code as keyof typeof t.faults];
    return (
        <Row group tall label={t.folder} note={t.folderNote} failed={notPicked ? wordsFor(notPicked, t.refusals) : (fault ?? failure)}>
            <LongChoice
                label={t.folder}
                value={chosen}
                options={[
                    { value: findByItself, text: t.findByItself },
                    ...folders.map((folder) => ({ value: folder.path, text: folder.path, note: marks(folder) })),
                ]}
                change={use}
                other={{ text: t.pick, do: pick }}
            />
        </Row>
    );
};

const ShownRegion = () => {
    const t = useTexts(texts);
    const { value, failure, save: change } = useSetting(clientChoice);
    if (!value) return null;
    return (
        <Row group label={t.region} note={t.regionNote} failed={failure}>
            <Choice
                label={t.region}
                value={value.mode}
                options={t.regions}
                change={(mode) => change({ ...value, mode }, () => save({ mode }))}
            />
        </Row>
    );
};

const GameWindow = () => {
    const t = useTexts(texts);
    const { refusals } = useTexts(windowTexts);
    const { value, failure, save: change } = useSetting(recognition);
    if (!value?.windowMode) return null;
    const use = (windowMode: WindowMode) =>
        change({ ...value, windowMode }, async () => {
            const saved = await call<{ windowMode: WindowMode }>("settings_set_game_window_mode", { payload: { mode: windowMode } });
            return { ...value, windowMode: saved.windowMode };
        });
    return (
        <Row group label={t.window} note={value.windowMode === "windowed" ? t.windowedNow : t.windowNote} failed={failure && wordsFor(failure, refusals)}>
            <Choice label={t.window} value={value.windowMode === "windowed" ? undefined : value.windowMode} options={t.windowModes} change={use} />
        </Row>
    );
};

const LookAgain = () => {
    const t = useTexts(texts);
    const look = async () => {
        const { requested } = await call<{ requested: boolean }>("runtime_request_lcu_redetect");
        return requested ? t.looksAgain : t.looksNoMore;
    };
    return <ActionRow label={t.missing} note={t.missingNote} action={{ text: t.lookAgain, do: look }} />;
};

export default () => (
    <>
        <RunningClient />
        <ClientFolder />
        <ShownRegion />
        <LookAgain />
        <GameWindow />
    </>
);
