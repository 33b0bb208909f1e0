import { Light, Section } from "../../shared/parts";
import { open } from "../../shared/router";
import { useTexts } from "../../shared/texts";
import { states, useRecordingState } from "./state";
import * as texts from "./state_texts";

/** During a match: is it being recorded? */
export default () => {
    const t = useTexts(texts);
    const state = useRecordingState();
    if (!state) return null;
    return (
        <Section title={t.title} link={{ text: t.change, do: () => open("/settings/recording") }}>
            <p>
                <Light tone={states[state]}>{t.states[state]}</Light>
            </p>
        </Section>
    );
};
