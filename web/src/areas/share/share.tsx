import { Page } from "../../shared/parts";
import { useTexts } from "../../shared/texts";
import { Draft } from "./draft";
import { Phone } from "./phone";
import { Voice } from "./voice";
import * as texts from "./texts";
import "./share.css";

export default () => {
    const t = useTexts(texts);
    return (
        <Page title={t.title}>
            <div class="rooms">
                <Phone />
                <Draft />
                <Voice />
            </div>
        </Page>
    );
};
