import { call } from "../../shared/call";
import { Choice, Choices, Row, Slider, Switch, useSetting } from "../../shared/parts";
import { source } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { changeVisuals, type Visuals, visuals } from "../../shared/visuals";
import { SightSetting } from "./sight_setting";
import * as texts from "./texts";
import { VoiceChoice } from "./voices";

const Voice = () => {
    const t = useTexts(texts);
    const { value, failed, save } = useSetting(visuals);
    if (!value) return null;
    const frequency = value.coachBubbleFrequencyMode ?? "standard";
    const change = (payload: Partial<Visuals>) =>
        save({ ...value, ...payload }, () => changeVisuals(payload), Object.keys(payload)[0]);
    return (
        <>
            <Row label={t.voice} failed={failed === "coachVoiceEnabled"}>
                <Switch on={value.coachVoiceEnabled} change={(coachVoiceEnabled) => change({ coachVoiceEnabled })} />
            </Row>
            <Row label={t.volume} failed={failed === "volume"}>
                <Slider value={value.volume} change={(volume) => change({ volume })} />
            </Row>
            <Row label={t.questions} note={t.questionsNote} failed={failed === "liveQuestionAnswersEnabled"}>
                <Switch
                    on={value.liveQuestionAnswersEnabled === true}
                    change={(liveQuestionAnswersEnabled) => change({ liveQuestionAnswersEnabled })}
                />
            </Row>
            <Row group label={t.frequency} note={t.frequencyNotes[frequency]} failed={failed === "coachBubbleFrequencyMode"}>
                <Choice
                    label={t.frequency}
                    value={frequency}
                    options={t.frequencies}
                    change={(coachBubbleFrequencyMode) => change({ coachBubbleFrequencyMode })}
                />
            </Row>
        </>
    );
};

type Role = keyof typeof texts.zh.roles;
type Feature = keyof typeof texts.zh.features;

const features = source<Record<Role, Record<Feature, boolean>>>({
    ask: "settings_get_beta_coach_features",
    event: "tarn:beta-coach-features-updated",
    brings: "value",
});

const ByRole = () => {
    const t = useTexts(texts);
    const { value, failed, save } = useSetting(features);
    if (!value) return null;
    // Saving replaces the whole record.
    const change = (role: Role, feature: Feature, on: boolean) => {
        const payload = { ...value, [role]: { ...value[role], [feature]: on } };
        void save(payload, () => call("settings_save_beta_coach_features", { payload }), feature);
    };
    return (
        <>
            {(Object.entries(t.features) as [Feature, string][]).map(([feature, label]) => (
                <Row group label={label} note={t.byRole} failed={failed === feature}>
                    <Choices
                        label={label}
                        options={t.roles}
                        chosen={(role) => value[role][feature]}
                        change={(role, on) => change(role, feature, on)}
                    />
                </Row>
            ))}
        </>
    );
};

export default () => (
    <>
        <Voice />
        <VoiceChoice />
        <ByRole />
        <SightSetting />
    </>
);
