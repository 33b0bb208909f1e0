import { Await, Page, State } from "../../shared/parts";
import { open } from "../../shared/router";
import { session } from "../../shared/session";
import { useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { Draft } from "./draft";
import { roomsOffered } from "./offered";
import { Phone } from "./phone";
import { Voice } from "./voice";
import * as texts from "./texts";
import "./share.css";

export default () => {
    const t = useTexts(texts);
    const { value: user } = useSource(session);
    if (user === null)
        return (
            <Page title={t.title}>
                <State kind="signed-out" text={t.signedOut} action={{ text: t.signIn, do: () => open("/settings/account") }} />
            </Page>
        );
    return (
        <Page title={t.title}>
            <Await of={roomsOffered}>
                {(offered) =>
                    offered ? (
                        <div class="rooms">
                            <Phone />
                            <Draft />
                            <Voice />
                        </div>
                    ) : (
                        <State kind="empty" text={t.notOffered} />
                    )
                }
            </Await>
        </Page>
    );
};
