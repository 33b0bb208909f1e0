import { useState } from "preact/hooks";
import { call, type Failure } from "../../shared/call";
import { wordsFor } from "../../shared/errors";
import { LongChoice, Row, useSetting } from "../../shared/parts";
import { type VoiceProfile, voiceProfile } from "../../shared/speaker";
import { useTexts } from "../../shared/texts";
import { hear } from "./hear";
import * as texts from "./voice_texts";

/** Which voice the coach has; each can be heard before it is chosen. */
export const VoiceChoice = () => {
    const t = useTexts(texts);
    const { value, failure, save } = useSetting(voiceProfile);
    const [refusal, setRefusal] = useState<Failure>();
    const [heard, setHeard] = useState<string>();
    if (!value) return null;

    const choose = (voiceId: string) => {
        const { revision } = value;
        const payload = { op: "voice_profile", action: "set", voiceId, expectedRevision: revision };
        if (voiceId !== value.voiceId)
            void save({ voiceId, revision: revision + 1 }, () => call<VoiceProfile>("coach_voice_control", { payload }));
    };
    const listen = (voiceId: string) => {
        setRefusal(undefined);
        setHeard(voiceId);
        void hear(voiceId).catch(setRefusal).finally(() => setHeard(undefined));
    };
    return (
        <Row group tall label={t.voice} failed={refusal ? wordsFor(refusal, t.refusals) : failure}>
            <LongChoice
                label={t.voice}
                value={value.voiceId}
                change={choose}
                options={Object.entries(t.voices).map(([id, [text, note]]) => ({
                    value: id, text, note,
                    actions: [{ text: heard === id ? t.heard : t.hear, busy: heard !== undefined, do: () => listen(id) }],
                }))}
            />
        </Row>
    );
};
