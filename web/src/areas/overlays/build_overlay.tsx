import { call } from "../../shared/call";
import { Choice, Row, Stepper, Switch, useSetting } from "../../shared/parts";
import { source } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import * as texts from "./build_texts";

interface Preferences {
    scale: number;
    transparency: number;
    displaySeconds: number;
    autoGold: boolean;
    autoRecall: boolean;
}

const preferences = source<Preferences>({
    ask: "build_overlay_get_preferences",
    event: "tarn:build-overlay-preferences-updated",
    brings: "value",
    everyones: true,
});

/** The overlay with the next item of the player's build plan. */
export const BuildOverlay = () => {
    const t = useTexts(texts);
    const { value, failedAt, save } = useSetting(preferences);
    if (!value) return null;
    const change = (payload: Partial<Preferences>) =>
        void save({ ...value, ...payload }, () => call("build_overlay_update_preferences", { payload }), Object.keys(payload)[0]);
    return (
        <>
            <Row group label={t.size} note={t.drag} failed={failedAt("scale")}>
                <Stepper value={Math.round(100 * value.scale)} step={10} from={80} to={150} change={(percent) => change({ scale: percent / 100 })} />
            </Row>
            <Row group label={t.transparency} failed={failedAt("transparency")}>
                <Stepper value={value.transparency} step={5} from={20} to={85} change={(transparency) => change({ transparency })} />
            </Row>
            <Row group label={t.seconds} failed={failedAt("displaySeconds")}>
                <Choice label={t.seconds} value={`${value.displaySeconds}`} options={t.inSeconds} change={(seconds) => change({ displaySeconds: Number(seconds) })} />
            </Row>
            <Row label={t.gold} failed={failedAt("autoGold")}>
                <Switch on={value.autoGold} change={(autoGold) => change({ autoGold })} />
            </Row>
            <Row label={t.recall} failed={failedAt("autoRecall")}>
                <Switch on={value.autoRecall} change={(autoRecall) => change({ autoRecall })} />
            </Row>
        </>
    );
};
