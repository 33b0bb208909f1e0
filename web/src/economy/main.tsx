import { render } from "preact";
import { useState } from "preact/hooks";
import { useEvent, useLocale } from "../shared/hooks";
import { native } from "../shared/native";
import type { Locale } from "../shared/texts";
import { type Economy, EconomyPanel } from "./economy";

const Page = ({ first }: { first: Locale }) => {
    useLocale(first);
    const [economy, setEconomy] = useState<Economy | null>(null);
    useEvent<[Economy]>("tarn:economy-data", ([now]) => setEconomy(now));
    return economy && <EconomyPanel economy={economy} />;
};

const { locale } = await native
    .invoke<{ locale: Locale }>("settings_get_client_locale")
    .catch(() => ({ locale: "zh-CN" as const }));
render(<Page first={locale} />, document.body);
