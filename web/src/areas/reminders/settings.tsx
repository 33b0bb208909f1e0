import { Choice, Row, Switch, useSetting } from "../../shared/parts";
import { useTexts } from "../../shared/texts";
import { changePreferences, preferences } from "./preferences";
import * as texts from "./texts";

export default () => {
    const t = useTexts(texts);
    const { value, failedAt, save } = useSetting(preferences);
    if (!value) return null;
    const change = (payload: Parameters<typeof changePreferences>[0]) =>
        save({ ...value, ...payload }, () => changePreferences(payload), Object.keys(payload)[0]);
    return (
        <>
            <Row group label={t.density} note={t.densityNotes[value.reminderDensity]} failed={failedAt("reminderDensity")}>
                <Choice
                    label={t.density}
                    value={value.reminderDensity}
                    options={t.densities}
                    change={(reminderDensity) => change({ reminderDensity })}
                />
            </Row>
            <Row label={t.branches} note={t.branchesNote} failed={failedAt("reminderMultiEnabled")}>
                <Switch on={value.reminderMultiEnabled} change={(reminderMultiEnabled) => change({ reminderMultiEnabled })} />
            </Row>
            <Row label={t.lights} note={t.lightsNote} failed={failedAt("reminderLightEnabled")}>
                <Switch on={value.reminderLightEnabled} change={(reminderLightEnabled) => change({ reminderLightEnabled })} />
            </Row>
            {value.reminderLightEnabled && (
                <Row label={t.recall} note={t.recallNote} failed={failedAt("laneRecallLightEnabled")}>
                    <Switch on={value.laneRecallLightEnabled} change={(laneRecallLightEnabled) => change({ laneRecallLightEnabled })} />
                </Row>
            )}
        </>
    );
};
