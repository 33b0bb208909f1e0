import { Choices, Row, Switch, useSetting } from "../../shared/parts";
import { useTexts } from "../../shared/texts";
import { changeVisuals, type Visuals, visuals } from "../../shared/visuals";
import { changePreferences, preferences } from "./preferences";
import * as texts from "./told_texts";

/** What the coach tells without having been asked to. */
const ByItself = () => {
    const t = useTexts(texts);
    const { value, failedAt, save } = useSetting(preferences);
    if (!value) return null;
    const off = value.disabledSystemReminders;
    const turn = (kind: string, on: boolean) => {
        const disabledSystemReminders = on ? off.filter((each) => each !== kind) : [...off, kind];
        void save({ ...value, disabledSystemReminders }, () => changePreferences({ disabledSystemReminders }));
    };
    return (
        <Row group label={t.byItself} note={t.byItselfNote} failed={failedAt()}>
            <Choices label={t.byItself} options={t.kinds} chosen={(kind) => !off.includes(kind)} change={turn} />
        </Row>
    );
};

const Companion = () => {
    const t = useTexts(texts);
    const { value, failedAt, save } = useSetting(visuals);
    if (!value) return null;
    const change = (payload: Partial<Visuals>) =>
        void save({ ...value, ...payload }, () => changeVisuals(payload), Object.keys(payload)[0]);
    return (
        <>
            <Row label={t.companion} note={t.companionNote} failed={failedAt("riftCompanionVoiceEnabled")}>
                <Switch
                    on={value.riftCompanionVoiceEnabled === true}
                    change={(riftCompanionVoiceEnabled) => change({ riftCompanionVoiceEnabled })}
                />
            </Row>
            {value.mayhemCompanionVoiceAvailable && (
                <Row label={t.mayhemCompanion} failed={failedAt("mayhemCompanionVoiceEnabled")}>
                    <Switch
                        on={value.mayhemCompanionVoiceEnabled === true}
                        change={(mayhemCompanionVoiceEnabled) => change({ mayhemCompanionVoiceEnabled })}
                    />
                </Row>
            )}
        </>
    );
};

export default () => (
    <>
        <ByItself />
        <Companion />
    </>
);
