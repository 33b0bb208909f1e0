/*
 * Collects names, ids and secrets from JSON documents and log texts, then replaces them wherever
 * they stand in a text, a log or a JSON document. The learning calls fill the sets of words,
 * phrases and digests; the replacing calls are const and know no more than was learned before
 * them, so learning has to be complete first. The patterns for keys, tokens, addresses and ids
 * work without anything learned. The finders return byte spans of the text they were given, and
 * replaced() builds a new text from them, so spans have to be found anew after each replacement.
 */
#include "services/diagnostics/support_redaction.hpp"
#include <algorithm>
#include <optional>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "services/diagnostics/text_parts.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::diagnostics {

namespace {

// Looked for anywhere inside a lower-case key, so "accessToken" matches through "token".
const Words sensitive_parts = {"token", "authorization", "password", "secret"};
// These have to be the whole key in lower case: "user" matches, "user_count" does not. Behind such
// a key a value in a text goes even when it is short or a plain word.
const Words sensitive_keys = {
    "access_token", "refresh_token",  "authorization", "password", "client_secret", "api_secret",  "api_key",
    "apikey",       "token",          "bearer",        "puuid",    "accountid",     "account_id",  "summonerid",
    "summoner_id",  "gamename",       "game_name",     "tagline",  "tag_line",      "displayname", "display_name",
    "summonername", "summoner_name",  "user",          "username", "user_name",     "identifier",  "email",
    "riotid",       "riotidgamename", "riotidtagline"};
// In what older versions logged: what the player had written or said, and answers that may repeat it
const Words keys_of_own_words = {"text", "othertext", "body"};

// tells_something() knows a marker by its beginning "[redacted", so that one already in a text is
// not learned as a name. A new marker for values needs the same beginning.
constexpr std::string_view redacted = "[redacted]", redacted_identifier = "[redacted-identifier]",
                           redacted_jwt = "[redacted-jwt]", redacted_query = "?[redacted-query]";

// Where a value ends that nothing encloses: at one of these characters or at white space of any kind
std::size_t open_end(std::string_view text, std::size_t begin, std::string_view stops) {
    // Without a line break find() gives npos, and the huge length that is left after the
    // subtraction is cut to the rest of the text.
    const std::string_view line = text.substr(begin, text.find('\n', begin) - begin);
    const std::string_view rest = line.substr(0, std::min(line.find_first_of(stops), line.find(' ')));
    const auto words = split_white_space(rest);
    // The words are views into the text, so the difference of the pointers is an offset in it. For
    // "user=Lena, ok" with begin 5 the rest is "Lena" and the result 9. With nothing before the
    // stop the result is begin, which callers take as no value.
    return words.empty() ? begin : std::size_t(words.front().data() + words.front().size() - text.data());
}

// JSON inside a logged text has its quotes escaped, once for each text around it. The closing one is escaped as often
// as the opening one; more backslashes stand for themselves. A text that was cut off ends with its line.
std::size_t closing_quote(std::string_view text, std::size_t begin, char quote, std::size_t escapes) {
    // With no escapes a quote closes after an even number of backslashes. With one escape the run
    // has to leave 1 when divided by 4: one backslash closes, three are a quote within the value,
    // and five are an escaped backslash followed by the closing quote.
    const std::size_t line_end = std::min(text.find('\n', begin), text.size());
    for (std::size_t at = text.find(quote, begin); at < line_end; at = text.find(quote, at + 1)) {
        std::size_t first = at;
        while (first > begin && text[first - 1] == '\\') --first;
        // The backslashes that belong to the closing quote stay outside the value, so that the
        // text around it keeps its form after the replacement.
        if ((at - first) % (2 * (escapes + 1)) == escapes) return at - escapes;
    }
    return line_end;
}

// Finds the value behind a key, given the end of the key. In user="Lena" the key ends at 4, the
// quote is at 5 and the span is 6 to 10, without the quotes. Gives nothing when no ":" or "="
// follows or when the value is empty.
std::optional<Span> value_after(std::string_view text, std::size_t key_end) {
    constexpr std::string_view space = "\t\n\f\r ";
    // Skips what may close the key, escaped quotes included, as in \"user\":\"Lena\".
    std::size_t at = text.find_first_not_of("\t\n\f\r \"'\\", key_end);
    if (at == text.npos || (text[at] != ':' && text[at] != '=')) return {};
    at = text.find_first_not_of("\t\n\f\r :=", at);
    if (at == text.npos) return {};

    // Backslashes before a quote tell how deeply it is escaped, and their number goes to
    // closing_quote(). When nothing but backslashes is left, the minimum keeps the index inside
    // the text. Without a quote behind them they are part of the value.
    const std::size_t quote = std::min(text.find_first_not_of('\\', at), text.size() - 1);
    const bool is_quoted = text[quote] == '"' || text[quote] == '\'';
    std::size_t begin = is_quoted ? quote + 1 : at;
    const std::size_t quoted_end = is_quoted ? closing_quote(text, begin, text[quote], quote - at) : text.npos;
    constexpr std::string_view scheme = "bearer ";
    // The scheme stays readable and the span covers just the token. The end of a quoted value was
    // found before this step, because begin moves here.
    if (ascii_equal(text.substr(begin, scheme.size()), scheme)) begin += scheme.size();
    begin = std::min(text.find_first_not_of(space, begin), text.size());
    const std::size_t end = is_quoted ? quoted_end : open_end(text, begin, "\"&'),;]}");
    // Skipping the scheme and white space can bring begin up to the end or past it, as with a
    // quoted "bearer " that has no token.
    if (end <= begin) return {};
    return Span{begin, end};
}

// The tag line of most accounts, which support has to know
const Words regions = {"br1", "cn1", "eun1", "eune", "euw", "euw1", "jp1", "kr",  "kr1", "la1", "la2", "lan", "las",
                       "me1", "na",  "na1",  "oc1",  "oce", "ph2",  "ru",  "ru1", "sg2", "th2", "tr1", "tw2", "vn2"};

// Short numbers and words that stand for nothing occur everywhere, times included.
bool tells_something(std::string_view text) {
    // A number needs six characters and other text two, so "12345" is passed over and "123456"
    // counts. Empty text passes as a number here and fails by its length. Without this test a
    // learned "true" or "na" would be replaced all over the file.
    const std::string plain = ascii_lower(text);
    const bool is_number = plain.find_first_not_of("0123456789.-") == plain.npos;
    return count_characters(plain) >= (is_number ? 6u : 2u) && !plain.starts_with("[redacted") &&
           !one_of(plain, {"none", "null", "true", "false", "player", "unknown", "anonymous"}) &&
           !one_of(plain, regions);
}

// What stands behind such names, as in "user=Lena" and {"user": "Lena"}. Of "accessToken" and the like what looks like
// one: "has_token=true" and "tokens=12" tell support something.
Spans values_of(std::string_view text, bool (*is_wanted)(std::string_view key)) {
    Spans found;
    // Goes on behind the key and not behind its value, so a value is searched for keys too. In
    // "token: password=abc" the spans of both values overlap, which replaced() turns into one
    // marker.
    for (auto word = next_word(text, 0); word; word = next_word(text, word->end)) {
        const std::string_view key = part_of(text, *word);
        if (!is_wanted(key)) continue;
        const auto value = value_after(text, word->end);
        // A key from the list gives up its value untested. One that matches by a part of its name,
        // or that is wanted for another reason, does so when the value tells something.
        if (value && (one_of(ascii_lower(key), sensitive_keys) || tells_something(part_of(text, *value))))
            found.push_back(*value);
    }
    return found;
}

bool holds_own_words(std::string_view key) { return one_of(ascii_lower(key), keys_of_own_words); }

// Finds tokens that follow the word after a single space, with no ":" or "=" that value_after()
// could go by.
Spans bearer_tokens(std::string_view text) {
    Spans found;
    for (auto word = next_word(text, 0); word; word = next_word(text, word->end)) {
        const std::size_t begin = word->end + 1;
        if (begin >= text.size() || text[word->end] != ' ' || text[begin] == ' ') continue;
        // values_of() may have left "Bearer [redacted]" behind. Taken as a token it would end
        // before its own "]", and the result would be "[redacted]]".
        if (!ascii_lower(part_of(text, *word)).ends_with("bearer") || text.substr(begin).starts_with(redacted))
            continue;
        if (const std::size_t end = open_end(text, begin, "\"&',]}"); end > begin) found.push_back({begin, end});
    }
    return found;
}

// Three parts with points between them, each as long as those of a signed token
Spans jwt_tokens(std::string_view text) {
    Spans found;
    for (auto word = next_word(text, 0); word;) {
        // Words end at a point, so the span is stretched over points to get all parts of a token
        // at once.
        const auto is_token_byte = [](char c) { return is_word_byte(c) || c == '.'; };
        const auto stop = std::find_if_not(text.begin() + std::ptrdiff_t(word->end), text.end(), is_token_byte);
        const Span token{word->begin, std::size_t(stop - text.begin())};
        const std::string_view whole = part_of(text, token);
        // Parts of 8, 8 and 6 bytes with their two points make 24 and pass; three parts of 6 make
        // 20 and do not. This leaves short names with points, such as those of files and versions,
        // readable.
        if (whole.size() >= 24 && std::ranges::count(whole, '.') == 2 &&
            std::ranges::all_of(split(whole, '.'), [](std::string_view part) { return part.size() >= 6; }))
            found.push_back(token);
        // Goes on behind the whole run, so that its later parts are not tried as beginnings of
        // their own.
        word = next_word(text, token.end);
    }
    return found;
}

// Keeps the address up to its path and marks what follows from the first "?" or "#".
Spans url_queries(std::string_view text) {
    Spans found;
    constexpr std::string_view mark = "://";
    for (std::size_t at = text.find(mark); at != text.npos; at = text.find(mark, at)) {
        // Five bytes are enough for the longest scheme in the list. The minimum keeps the
        // subtraction from wrapping when "://" stands near the beginning.
        const std::string scheme = ascii_lower(text.substr(0, at).substr(at - std::min<std::size_t>(at, 5)));
        at += mark.size();
        if (std::ranges::none_of(Words{"https", "http", "wss", "ws"},
                                 [&](std::string_view each) { return scheme.ends_with(each); }))
            continue;
        const std::size_t end = open_end(text, at, "\"'),;<>]}");
        // Without a query cut is npos, or it lies behind the end because the character belongs to
        // later text; both fail the comparison.
        if (const std::size_t cut = text.find_first_of("?#", at); cut < end) found.push_back({cut, end});
        at = end;
    }
    return found;
}

// Stored keys are made of digests that can be guessed back to a name.
Spans digests(std::string_view text) {
    // Only a complete run of lower-case hexadecimal digits with one of these lengths counts: 41
    // digits in a row are no digest, and 40 of them within a longer run are not cut out.
    constexpr std::size_t sha1 = 40, sha256 = 64;
    Spans found;
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t end = std::min(text.find_first_not_of("0123456789abcdef", at), text.size());
        if (end - at == sha1 || end - at == sha256) found.push_back({at, end});
        // The byte at end is no digit, so it can be skipped. This also moves the search on when
        // the run was empty.
        at = end + 1;
    }
    return found;
}

// True for a name between two separators. One at the very beginning or end of the text is not
// taken for a folder.
bool is_folder(std::string_view text, Span name) {
    const auto is_separator = [&](std::size_t at) { return at < text.size() && (text[at] == '/' || text[at] == '\\'); };
    return name.begin > 0 && is_separator(name.begin - 1) && is_separator(name.end);
}

// "tarnivel:" and a digest of his sign-in name, "riot:" and his id
bool is_id_of_store(std::string_view text, Span word) {
    // Shorter words behind these prefixes stay readable: in "riot:match" the word has 5 bytes.
    constexpr std::size_t shortest = 30;
    const std::string_view before = text.substr(0, word.begin);
    return word.end - word.begin >= shortest &&
           (before.ends_with(settings::signed_in_scope) || before.ends_with("riot:"));
}

// In an address that was asked for a player, his id is a part of the path. It tells who he is when nothing else knows
// it any more, because his client is closed.
bool is_id_in_path(std::string_view text, Span word) {
    // Only the length and the places of the dashes are compared, so the zeros stand for any other
    // byte of a word.
    constexpr std::string_view form = "00000000-0000-0000-0000-000000000000";
    if (word.end - word.begin != form.size() || word.begin == 0 || text[word.begin - 1] != '/') return false;
    return std::ranges::equal(part_of(text, word), form,
                              [](char c, char expected) { return (c == '-') == (expected == '-'); });
}

}

// Used for members of documents and for keys in texts alike, so a change here alters both what is
// learned and what is replaced.
bool is_sensitive_key(std::string_view key) {
    const std::string plain = ascii_lower(key);
    return one_of(plain, sensitive_keys) ||
           std::ranges::any_of(sensitive_parts, [&](std::string_view part) { return plain.contains(part); });
}

// Walks through the whole document. Below a sensitive key every text and number counts, whatever
// the inner members are called, so learn_value() takes over there. Digests in the other keys are
// kept whether or not their values are sensitive.
void SupportRedaction::learn(const Json& document) {
    for (const Json& item : document.items()) learn(item);
    for (const auto& [key, value] : document.members()) {
        for (const Span& digest : digests(key)) digests_.emplace(part_of(key, digest));
        if (is_sensitive_key(key))
            learn_value(value);
        else
            learn(value);
    }
}

void SupportRedaction::learn_value(const Json& value) {
    if (const auto text = value.as_text()) learn_identifier(*text);
    // An id may be stored as a number. learn_identifier() drops those under six characters, so
    // small counts are not learned.
    if (value.is_number()) learn_identifier(value.to_text());
    for (const Json& item : value.items()) learn_value(item);
    for (const auto& [key, member] : value.members()) learn_value(member);
}

// Reads the raw log with the same finders that text() uses later. What stands behind the keys of
// own words is not learned; log() just takes it out.
void SupportRedaction::learn_from_log(std::string_view text) {
    folders_.learn(text);
    for (const Spans& spans : {values_of(text, is_sensitive_key), bearer_tokens(text)})
        for (const Span& span : spans) learn_identifier(part_of(text, span));
}

void SupportRedaction::learn_identifier(std::string_view text) {
    const std::string plain = ascii_lower(trim(text));
    if (!tells_something(plain)) return;
    // Stored keys may hold a digest in place of the name. It is recognised when it was made of
    // exactly this form of the name: trimmed and put through to_lower().
    digests_.insert(sha1_hex(to_lower(trim(text))));
    // "lena" is looked up word by word. "lena smith" or "lena#one" would never equal a single
    // word, so it has to be searched for as a phrase.
    if (std::ranges::all_of(plain, is_word_byte))
        words_.insert(plain);
    else
        phrases_.insert(plain);
}

std::string SupportRedaction::text(std::string_view text) const {
    std::string result = folders_.hidden_in(text);
    // Queries go before values. In "?token=abc&lang=de" the value would otherwise become
    // "[redacted]" first, its "]" would end the address for url_queries(), and "&lang=de" would
    // remain.
    result = replaced(result, url_queries(result), redacted_query);
    result = replaced(result, values_of(result, is_sensitive_key), redacted);
    result = replaced(result, bearer_tokens(result), redacted);
    result = replaced(result, jwt_tokens(result), redacted_jwt);
    // Learned names go last: a marker put in for one part of a signed token would break the run
    // that jwt_tokens() has to see whole.
    return without_identifiers(std::move(result));
}

std::string SupportRedaction::log(std::string_view text) const {
    // The player's own words go first and as whole values, before other markers are set within
    // them.
    return this->text(replaced(text, values_of(text, holds_own_words), redacted));
}

std::string SupportRedaction::without_identifiers(std::string text) const {
    CaselessText with_phrases(std::move(text));
    // Phrases go before words. With "lena" and "lena smith" both learned, replacing the word first
    // would leave "smith" behind. An ASCII phrase has to stand between word limits; any other is
    // replaced wherever it occurs, since is_word_byte() knows no letters outside ASCII.
    for (const std::string& phrase : phrases_) with_phrases.replace(phrase, redacted_identifier, is_ascii(phrase));
    text = with_phrases.take();
    Spans found;
    // Whole words are compared, dashes included: a learned "lena" does not match "lena-2".
    for (auto word = next_word(text, 0); word; word = next_word(text, word->end))
        if (words_.contains(ascii_lower(part_of(text, *word))) || is_id_in_path(text, *word) ||
            is_id_of_store(text, *word))
            found.push_back(*word);
    // A digest in a text goes when it was learned or is the name of a folder; others stay, since
    // they may be of something harmless to compare, such as a file.
    for (const Span& digest : digests(text))
        if (digests_.contains(part_of(text, digest)) || is_folder(text, digest)) found.push_back(digest);
    // Both loops looked at the same unchanged text, so their spans can be replaced together, even
    // where a digest is also a found word.
    return replaced(text, std::move(found), redacted_identifier);
}

// In the name of a member every digest goes, learned or not, which is stricter than in a text.
std::string SupportRedaction::key(std::string_view key) const {
    const std::string without_digests = replaced(key, digests(key), redacted_identifier);
    return text(without_digests);
}

Json SupportRedaction::document(const Json& value) const {
    if (const auto text = value.as_text()) return this->text(*text);
    if (value.is_array()) {
        Json::Items items;
        for (const Json& item : value.items()) items.push_back(document(item));
        return items;
    }
    // Numbers, flags and null pass unchanged unless a sensitive key stands above them.
    if (!value.is_object()) return value;
    Json members = Json::object();
    for (const auto& [key, member] : value.members()) {
        const std::string shown = this->key(key);
        std::string name = shown;
        // Different keys can look alike once their digests are replaced. The second gets " 2" and
        // the third " 3", so that no member overwrites another.
        for (int number = 2; members.contains(name); ++number) name = fmt::format("{} {}", shown, number);
        // The test uses the original key, since the shown one may have lost the part that matters.
        // The whole value goes, objects and lists included.
        members.set(name, is_sensitive_key(key) ? Json(redacted) : document(member));
    }
    return members;
}

}
