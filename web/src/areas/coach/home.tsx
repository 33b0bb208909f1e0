import { useLayoutEffect, useState } from "preact/hooks";
import { Light, Section, type Tone } from "../../shared/parts";
import { open } from "../../shared/router";
import { canSpeak } from "../../shared/sound";
import { session } from "../../shared/session";
import { useSource } from "../../shared/source";
import { currentLocale, useTexts } from "../../shared/texts";
import { visuals } from "../../shared/visuals";
import * as texts from "./home_texts";
import { type Sight, useSight } from "../../shared/sight";
import * as sightTexts from "./sight_texts";

const tones: Partial<Record<Sight, Tone>> = { sees: "go", starts: "prepare" };

/** During a match: will the player hear the coach, and does it see the match? If not, why? */
export default () => {
    const t = useTexts(texts);
    const { sights } = useTexts(sightTexts);
    const sight = useSight();
    const { value } = useSource(visuals);
    const { value: user } = useSource(session);
    const [hasVoice, setHasVoice] = useState<boolean>();
    const locale = currentLocale();
    useLayoutEffect(() => void canSpeak(locale).then(setHasVoice), [locale]);
    if (!value || hasVoice === undefined) return null;

    const isMayhem = sight === "mayhem";
    const silence =
        (user === null && t.signedOut) ||
        (!value.coachVoiceEnabled && t.off) ||
        (!value.volume && t.volumeAtZero) ||
        (!hasVoice && t.noVoice) ||
        (isMayhem && t.mayhem);
    return (
        <Section title={t.title} link={{ text: t.change, do: () => open("/settings/coach") }}>
            <p>
                <Light tone={silence ? "muted" : "go"}>{silence || t.speaks}</Light>
            </p>
            {sight && !isMayhem && (
                <p>
                    <Light tone={tones[sight] ?? "muted"}>{sights[sight]}</Light>
                </p>
            )}
        </Section>
    );
};
