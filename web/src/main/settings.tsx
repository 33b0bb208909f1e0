import { useState } from "preact/hooks";
import { useAnswer } from "../shared/hooks";
import { native } from "../shared/native";
import { Choice, Choices, Row, Slider, Stepper, Switch } from "./controls";
import { type Locale, type Texts, useTexts } from "./texts";

// A group of settings that the program keeps. Shown at once as the player wants it, and put back if it can't be saved.
const useSetting = <T,>(command: string, event?: string) => {
    const [value, setValue] = useAnswer<T>(command, event);
    const [failed, setFailed] = useState<string | null>(null); // the member that couldn't be saved
    const save = async (wanted: T, saving: Promise<T>, member = "") => {
        setValue(wanted);
        try {
            setValue(await saving);
            setFailed(null);
        } catch {
            setValue(value);
            setFailed(member);
        }
    };
    return { value, failed, save };
};

const Language = ({ locale }: { locale: Locale }) => {
    const texts = useTexts();
    const [failed, setFailed] = useState(false);
    // The page changes its language when it hears that the program has.
    const change = (wanted: Locale) =>
        native.invoke("settings_set_client_locale", { locale: wanted }).then(
            () => setFailed(false),
            () => setFailed(true),
        );
    return (
        <Row group label={texts.language} failed={failed}>
            <Choice label={texts.language} value={locale} options={{ "zh-CN": "中文", "en-US": "English" }} change={change} />
        </Row>
    );
};

interface DisplayScale {
    userScalePercent: number;
    actualScalePercent: number;
    autoFitted: boolean;
}

const Scale = () => {
    const texts = useTexts();
    const { value, failed, save } = useSetting<DisplayScale>("window_get_display_scale");
    if (!value) return null;
    const change = (userScalePercent: number) =>
        save({ ...value, userScalePercent, autoFitted: false }, native.invoke("window_set_display_scale", { userScalePercent }));
    return (
        <Row group label={texts.scale} note={value.autoFitted ? texts.scaleFitted(value.actualScalePercent) : undefined} failed={failed !== null}>
            <Stepper value={value.userScalePercent} step={10} from={50} to={200} change={change} />
        </Row>
    );
};

const Startup = () => {
    const texts = useTexts();
    const { value, failed, save } = useSetting<boolean>("settings_get_launch_on_startup");
    if (typeof value !== "boolean") return null; // only an installed copy can be started with the system
    return (
        <Row label={texts.startup} failed={failed !== null}>
            <Switch on={value} change={(enabled) => save(enabled, native.invoke("settings_set_launch_on_startup", { enabled }))} />
        </Row>
    );
};

interface Visuals {
    coachVoiceEnabled: boolean;
    liveQuestionAnswersEnabled: boolean;
    smoothModeEnabled?: boolean;
    volume: number;
}

const Coach = () => {
    const texts = useTexts();
    const visuals = useSetting<Visuals>("settings_get_visuals", "tarn:update-visuals");
    const automatic = useSetting<{ recordingEnabled?: boolean }>("settings_get_auto_config", "tarn:auto-config-updated");
    const change = (member: keyof Visuals, to: boolean | number) => {
        const payload = { [member]: to };
        void visuals.save({ ...visuals.value!, ...payload }, native.invoke("settings_update_visuals", { payload }), member);
    };
    const record = (recordingEnabled: boolean) =>
        automatic.save(
            { ...automatic.value, recordingEnabled },
            native.invoke("settings_update_auto_config", { payload: { recordingEnabled } }),
        );
    if (!visuals.value && !automatic.value) return null;
    return (
        <>
            <h3>{texts.coach}</h3>
            {visuals.value && (
                <>
                    <Row label={texts.voice} failed={visuals.failed === "coachVoiceEnabled"}>
                        <Switch on={visuals.value.coachVoiceEnabled} change={(on) => change("coachVoiceEnabled", on)} />
                    </Row>
                    <Row label={texts.volume} failed={visuals.failed === "volume"}>
                        <Slider value={visuals.value.volume} change={(volume) => change("volume", volume)} />
                    </Row>
                    <Row label={texts.answers} failed={visuals.failed === "liveQuestionAnswersEnabled"}>
                        <Switch
                            on={visuals.value.liveQuestionAnswersEnabled}
                            change={(on) => change("liveQuestionAnswersEnabled", on)}
                        />
                    </Row>
                </>
            )}
            {automatic.value && (
                <Row label={texts.recording} failed={automatic.failed !== null}>
                    <Switch on={automatic.value.recordingEnabled === true} change={record} />
                </Row>
            )}
            {visuals.value && (
                <Row label={texts.smooth} note={texts.smoothNote} failed={visuals.failed === "smoothModeEnabled"}>
                    <Switch on={visuals.value.smoothModeEnabled === true} change={(on) => change("smoothModeEnabled", on)} />
                </Row>
            )}
        </>
    );
};

type Role = keyof Texts["roles"];
type Feature = keyof Texts["features"];

const ByRole = () => {
    const texts = useTexts();
    const { value, failed, save } = useSetting<Record<Role, Record<Feature, boolean>>>(
        "settings_get_beta_coach_features",
        "tarn:beta-coach-features-updated",
    );
    if (!value) return null;
    // Saving replaces the whole record.
    const change = (role: Role, feature: Feature, on: boolean) => {
        const payload = { ...value, [role]: { ...value[role], [feature]: on } };
        void save(payload, native.invoke("settings_save_beta_coach_features", { payload }), feature);
    };
    return (
        <>
            <h3>{texts.byRole}</h3>
            {(Object.entries(texts.features) as [Feature, string][]).map(([feature, label]) => (
                <Row group label={label} failed={failed === feature}>
                    <Choices
                        label={label}
                        options={texts.roles}
                        chosen={(role) => value[role][feature]}
                        change={(role, on) => change(role, feature, on)}
                    />
                </Row>
            ))}
        </>
    );
};

/** Shows the settings that the program answers for. */
export const Settings = ({ locale }: { locale: Locale }) => {
    const texts = useTexts();
    return (
        <section class="settings">
            <h2>{texts.settings}</h2>
            <h3>{texts.program}</h3>
            <Language locale={locale} />
            <Scale />
            <Startup />
            <Coach />
            <ByRole />
        </section>
    );
};
