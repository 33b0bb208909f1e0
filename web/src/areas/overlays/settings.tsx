import { useContext } from "preact/hooks";
import { call } from "../../shared/call";
import { Row, Stepper, Switch, useSetting } from "../../shared/parts";
import { SearchContext } from "../../shared/parts/controls";
import { source, useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { Tip } from "../../shared/tips";
import { changeVisuals, panelScales, panelVisuals, type PanelVisuals, visuals } from "../../shared/visuals";
import { BuildOverlay } from "./build_overlay";
import * as texts from "./texts";

type Toggles = Record<keyof typeof texts.zh.windows, boolean>;

const toggles = source<Toggles>({
    ask: "overlay_get_toggles",
    event: "tarn:overlay-toggles-updated",
    brings: "value",
    everyones: true,
});

const Windows = () => {
    const t = useTexts(texts);
    const { value, failedAt, save } = useSetting(toggles);
    if (!value) return null;
    const change = (id: string, enabled: boolean) =>
        void save({ ...value, [id]: enabled }, () => call("overlay_set_toggle", { id, enabled }), id);
    return (
        <>
            {Object.entries(t.windows).map(([id, { name, note }]) => (
                <Row label={name} note={note} failed={failedAt(id)}>
                    <Switch label={name} on={value[id as keyof Toggles]} change={(enabled) => change(id, enabled)} />
                </Row>
            ))}
        </>
    );
};

const inPercent = (scale: number) => Math.round(100 * scale);

/** Everything that is shown beside the client grows with it. */
const DraftSize = () => {
    const t = useTexts(texts);
    const { value, failedAt, save } = useSetting(visuals);
    if (!value) return null;
    const change = (percent: number) => save({ ...value, fontSize: percent / 100 }, () => changeVisuals({ fontSize: percent / 100 }));
    return (
        <Row label={t.draftSize} note={t.draftSizeNote} failed={failedAt()}>
            <Stepper value={inPercent(value.fontSize ?? 1)} step={5} from={85} to={120} change={change} />
        </Row>
    );
};

const reading = source<{ state: "running" | "stopped" | "failed" }>({
    ask: "settings_get_mayhem_ocr_status",
    event: "tarn:gameflow-phase",
    everyones: true,
});

/** Their cards are read from the game's window. */
export const Augments = () => {
    const t = useTexts(texts);
    const { value, failedAt, save } = useSetting(visuals);
    const { value: cards } = useSource(reading);
    if (!value) return null;
    const change = (on: boolean) => {
        const wanted = { mayhemOcrEnabled: on, mayhemOcrUserOptIn: on };
        void save({ ...value, ...wanted }, () => changeVisuals(wanted));
    };
    return (
        <Row label={t.augments} note={t.augmentsNote} failed={failedAt() ?? (cards?.state === "failed" && t.augmentsFailed)}>
            <Switch on={value.mayhemOcrEnabled !== false && value.mayhemOcrUserOptIn !== false} change={change} />
        </Row>
    );
};

/** The panels that the overlay's page draws; each has its texts under its name. */
const Panels = () => {
    const t = useTexts(texts);
    const { value, failedAt, save } = useSetting(visuals);
    if (!value) return null;
    const change = (panel: string, wanted: PanelVisuals) => {
        const before = value.overlaySurfaceVisuals;
        const overlaySurfaceVisuals = { ...before, [panel]: { ...before?.[panel], ...wanted } };
        const saving = () => changeVisuals({ overlaySurfaceVisuals: { [panel]: wanted } });
        void save({ ...value, overlaySurfaceVisuals }, saving, panel);
    };
    return (
        <>
            {Object.entries(t.panels).map(([panel, { name, note }]) => {
                const { visible, scale } = panelVisuals(value, panel);
                return (
                    <Row group label={name} note={note} failed={failedAt(panel)}>
                        {visible && (
                            <Stepper
                                value={inPercent(scale)}
                                step={10}
                                from={inPercent(panelScales.smallest)}
                                to={inPercent(panelScales.largest)}
                                change={(percent) => change(panel, { scale: percent / 100 })}
                            />
                        )}
                        <Switch label={name} on={visible} change={(shown) => change(panel, { visible: shown })} />
                    </Row>
                );
            })}
        </>
    );
};

export default () => {
    const t = useTexts(texts);
    const { search } = useContext(SearchContext);
    return (
        <>
            {!search && <Tip name="panels" text={t.tip} />}
            <Windows />
            <Augments />
            <DraftSize />
            <Panels />
            <BuildOverlay />
        </>
    );
};
