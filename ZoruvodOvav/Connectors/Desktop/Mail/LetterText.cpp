/*
 * Turns a MIME part into the text and attachment names of a letter. The part tree is walked
 * recursively, and one Letter gathers the results as it goes. Text leaves are decoded through a
 * memory stream, converted to Unicode by their stated or guessed character set, and joined to what
 * was read before. Parts with a file name or an attachment disposition add only a label.
 */
#include "Connectors/Desktop/Mail/LetterText.h"

#include <algorithm>

// Many letters name no character set, one that nobody knows, or a smaller one than they use.
static QString decoded(const QByteArray &bytes, const char *charset)
{
    static const QHash<QByteArray, const char *> larger{
        {"iso-8859-1", "CP1252"}, {"shift_jis", "CP932"}, {"euc-kr", "CP949"}, {"ks_c_5601-1987", "CP949"}};
    // A missing charset parameter gives an empty name here, which is handled like UTF-8 below.
    const QByteArray name = QByteArray(charset).toLower();
    const auto converter = [](const char *from) { return held(camel_mime_filter_charset_new(from, "UTF-8")); };
    const bool isNamed = !QByteArrayList{"", "us-ascii", "utf-8", "utf8"}.contains(name);
    // A named set for which no converter can be made leaves the filter null, and so falls through
    // to the UTF-8 guess.
    auto filter = isNamed ? converter(larger.value(name, camel_iconv_charset_name(name.constData()))) : nullptr;
    if (!filter) {
        // A broken character or two are no reason to doubt the others.
        const QString text = QString::fromUtf8(bytes);
        const auto isForeign = [](QChar letter) { return letter.unicode() >= 0x80 && letter != QChar::ReplacementCharacter; };
        // One valid non-ASCII letter is enough to settle on UTF-8. The bytes "caf\xE9" yield only
        // a replacement character beyond ASCII, so they are read again as CP1252 and give "café".
        if (!text.contains(QChar::ReplacementCharacter) || std::ranges::any_of(text, isForeign))
            return text;
        filter = converter("CP1252");
    }
    char *text = nullptr;
    size_t size = 0, before = 0;
    camel_mime_filter_complete(filter.get(), bytes.constData(), bytes.size(), 0, &text, &size, &before);
    // The output buffer belongs to the filter, so it is copied here while the filter is still
    // alive, and is not freed.
    return QString::fromUtf8(text, size);
}

static QString textOf(CamelDataWrapper *content, const GLibWork &work)
{
    const auto stream = held(g_memory_output_stream_new_resizable());
    work([&](auto *cancellable, auto **error) {
        return camel_data_wrapper_decode_to_output_stream_sync(content, stream.get(), cancellable, error);
    });
    auto *memory = G_MEMORY_OUTPUT_STREAM(stream.get());
    // The bytes are not copied, so the stream must outlive them; decoded() returns a string of its
    // own.
    const auto bytes = QByteArray::fromRawData(
        static_cast<const char *>(g_memory_output_stream_get_data(memory)), g_memory_output_stream_get_data_size(memory));
    return decoded(bytes, camel_content_type_param(camel_data_wrapper_get_mime_type_field(content), "charset")).remove('\r');
}

static QString asHTML(const QString &text, bool isHTML)
{
    return isHTML ? text : "<p>" + text.toHtmlEscaped().replace('\n', "<br>") + "</p>";
}

// Of several forms of the same text, the plain one.
static void readPart(CamelMimePart *part, Letter &letter, const GLibWork &work, int depth)
{
    static constexpr int deepest = 100; // no program goes on after a few
    CamelDataWrapper *content = camel_medium_get_content(CAMEL_MEDIUM(part));
    if (!content || depth > deepest)
        return;
    const char *disposition = camel_mime_part_get_disposition(part);
    const char *name = camel_mime_part_get_filename(part);
    CamelContentType *type = camel_data_wrapper_get_mime_type_field(content);
    // This test comes before the type is looked at, so a named text part is listed and its content
    // not read.
    if (name || (disposition && g_ascii_strcasecmp(disposition, "attachment") == 0)) {
        letter.attachments.append(name ? QString::fromUtf8(name).simplified() : "a file");
        return;
    }
    if (CAMEL_IS_MULTIPART(content)) {
        auto *parts = CAMEL_MULTIPART(content);
        const bool isChoice = camel_content_type_is(type, "multipart", "alternative");
        Letter best = letter;
        for (guint at = 0; at < camel_multipart_get_number(parts); ++at) {
            // Reading into a copy lets a form be turned down without touching the letter.
            Letter read = letter;
            readPart(camel_multipart_get_part(parts, at), read, work, depth + 1);
            if (!isChoice)
                letter = read;
            else if (!read.text.trimmed().isEmpty() && (best.text.isEmpty() || (best.isHTML && !read.isHTML)))
                best = read;
        }
        if (isChoice)
            letter = best;
    } else if (CAMEL_IS_MIME_MESSAGE(content)) {
        letter.attachments.append("a forwarded message");
    } else if (camel_content_type_is(type, "text", "*")) {
        const bool isHTML = camel_content_type_is(type, "text", "html");
        const QString text = textOf(content, work);
        if (letter.text.trimmed().isEmpty()) {
            letter.text = text;
            letter.isHTML = isHTML;
        } else if (letter.isHTML == isHTML) {
            letter.text += "\n\n" + text;
        } else {
            // Mixed kinds become HTML: plain "a<b" followed by "<i>c</i>" gives
            // "<p>a&lt;b</p><i>c</i>".
            letter.text = asHTML(letter.text, letter.isHTML) + asHTML(text, isHTML);
            letter.isHTML = true;
        }
    }
}

void LetterText::read(CamelMimePart *part, Letter &letter, const GLibWork &work)
{
    readPart(part, letter, work, 0);
}
