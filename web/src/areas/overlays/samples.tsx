import { find, type Samples } from "../../../gallery/sample";
import { Section } from "../../shared/parts";
import { BuildOverlay } from "./build_overlay";
import { Augments } from "./settings";

export default {
    "for the first time": {
        address: "/settings/overlays",
        answers: { onboarding_tips_state: { generation: 0, keys: [] } },
        after: () => find(".notice"),
    },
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
    "augments that can't be read": {
        answers: { settings_get_visuals: { volume: 50 }, settings_get_mayhem_ocr_status: { state: "failed" } },
        show: () => (
            <Section>
                <Augments />
            </Section>
        ),
    },
} satisfies Samples;
