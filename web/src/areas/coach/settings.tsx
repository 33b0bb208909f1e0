import { call } from "../../shared/call";
import { type CoachFeatures, coachFeatures, type Role, type RoleFeature } from "../../shared/coach_features";
import { Choice, Choices, Row, Slider, Switch, useSetting } from "../../shared/parts";
import { useTexts } from "../../shared/texts";
import { changeVisuals, type Visuals, visuals } from "../../shared/visuals";
import { SightSetting } from "./sight_setting";
import * as texts from "./texts";
import { VoiceChoice } from "./voices";

const Voice = () => {
    const t = useTexts(texts);
    const { value, failedAt, save } = useSetting(visuals);
    if (!value) return null;
    const frequency = value.coachBubbleFrequencyMode ?? "standard";
    const change = (payload: Partial<Visuals>) =>
        save({ ...value, ...payload }, () => changeVisuals(payload), Object.keys(payload)[0]);
    return (
        <>
            <Row label={t.voice} failed={failedAt("coachVoiceEnabled")}>
                <Switch on={value.coachVoiceEnabled} change={(coachVoiceEnabled) => change({ coachVoiceEnabled })} />
            </Row>
            <Row label={t.volume} failed={failedAt("volume")}>
                <Slider value={value.volume} change={(volume) => change({ volume })} />
            </Row>
            <Row label={t.questions} note={t.questionsNote} failed={failedAt("liveQuestionAnswersEnabled")}>
                <Switch
                    on={value.liveQuestionAnswersEnabled === true}
                    change={(liveQuestionAnswersEnabled) => change({ liveQuestionAnswersEnabled })}
                />
            </Row>
            <Row group label={t.frequency} note={t.frequencyNotes[frequency]} failed={failedAt("coachBubbleFrequencyMode")}>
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

const Features = () => {
    const t = useTexts(texts);
    const { value, failedAt, save } = useSetting(coachFeatures);
    if (!value) return null;
    const change = (changed: Partial<CoachFeatures>, row: string) => {
        const payload = { ...value, ...changed };
        void save(payload, () => call("settings_save_beta_coach_features", { payload }), row);
    };
    const turn = (role: Role, feature: RoleFeature, on: boolean) => change({ [role]: { ...value[role], [feature]: on } }, feature);
    return (
        <>
            {(Object.entries(t.features) as [RoleFeature, string][]).map(([feature, label]) => (
                <Row group label={label} note={t.byRole} failed={failedAt(feature)}>
                    <Choices
                        label={label}
                        options={t.roles}
                        chosen={(role) => value[role][feature]}
                        change={(role, on) => turn(role, feature, on)}
                    />
                </Row>
            ))}
            <Row group label={t.difficulty} note={t.difficultyNote} failed={failedAt("questDifficulty")}>
                <Choice
                    label={t.difficulty}
                    value={value.questDifficulty}
                    options={t.difficulties}
                    change={(questDifficulty) => change({ questDifficulty }, "questDifficulty")}
                />
            </Row>
            <Row group label={t.display} note={t.displayNotes[value.questDisplayMode]} failed={failedAt("questDisplayMode")}>
                <Choice
                    label={t.display}
                    value={value.questDisplayMode}
                    options={t.displays}
                    change={(questDisplayMode) => change({ questDisplayMode }, "questDisplayMode")}
                />
            </Row>
        </>
    );
};

const SmoothMode = () => {
    const t = useTexts(texts);
    const { value, failedAt, save } = useSetting(visuals);
    if (!value) return null;
    const change = (smoothModeEnabled: boolean) => save({ ...value, smoothModeEnabled }, () => changeVisuals({ smoothModeEnabled }));
    return (
        <Row label={t.smooth} note={t.smoothNote} failed={failedAt()}>
            <Switch on={value.smoothModeEnabled === true} change={change} />
        </Row>
    );
};

export default () => (
    <>
        <Voice />
        <VoiceChoice />
        <Features />
        <SightSetting />
        <SmoothMode />
    </>
);
