import { call, Failure } from "../../shared/call";
import { copyText } from "../../shared/copy";
import { ActionRow, Row, Switch, useSetting } from "../../shared/parts";
import { source, useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { type DebugTools, debugTools } from "./debug_tools";
import * as texts from "./tester_texts";

const Tools = () => {
    const t = useTexts(texts);
    const { value, failedAt, save } = useSetting(debugTools);
    if (!value?.allowed) return null;
    const change = (changed: Partial<DebugTools>) => {
        const payload = { ...value, ...changed };
        void save(payload, () => call("settings_save_debug_tools_config", { payload }), Object.keys(changed)[0]);
    };
    return (
        <>
            <Row label={t.debugMode} note={t.debugModeNote} failed={failedAt("debugModeEnabled")}>
                <Switch on={value.debugModeEnabled} change={(debugModeEnabled) => change({ debugModeEnabled })} />
            </Row>
            {value.debugModeEnabled && (
                <>
                    <Row label={t.capture} note={t.captureNote} failed={failedAt("questRawCaptureEnabled")}>
                        <Switch on={value.questRawCaptureEnabled} change={(questRawCaptureEnabled) => change({ questRawCaptureEnabled })} />
                    </Row>
                    <Row label={t.minimap} note={t.minimapNote} failed={failedAt("minimapDebugOverlayEnabled")}>
                        <Switch
                            on={value.minimapDebugOverlayEnabled}
                            change={(minimapDebugOverlayEnabled) => change({ minimapDebugOverlayEnabled })}
                        />
                    </Row>
                </>
            )}
        </>
    );
};

// Known before the player asks for it: a page may use the clipboard only at once, not after an answer.
const diagnostics = source<object>({ ask: "settings_get_runtime_diagnostics", every: 2000, everyones: true });

const Diagnostics = () => {
    const t = useTexts(texts);
    const { value: state } = useSource(diagnostics);
    if (!state) return null;
    const copy = async () => {
        if (!copyText(JSON.stringify(state, null, 2))) throw new Failure("not_copied");
        return t.copied;
    };
    return <ActionRow label={t.diagnostics} note={t.diagnosticsNote} action={{ text: t.copy, do: copy }} errors={t.errors} />;
};

export default () => (
    <>
        <Tools />
        <Diagnostics />
    </>
);
