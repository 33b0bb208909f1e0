import type { Samples } from "../../../gallery/sample";
import { Section } from "../../shared/parts";
import { BuildOverlay } from "./build_overlay";

export default {
    "build overlay": {
        answers: {
            build_overlay_get_preferences: { offsetX: 0, offsetY: 0, scale: 1, transparency: 58, displaySeconds: 8, autoGold: true, autoRecall: false },
        },
        show: () => (
            <Section>
                <BuildOverlay />
            </Section>
        ),
    },
} satisfies Samples;
