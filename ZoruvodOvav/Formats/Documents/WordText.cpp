/*
 * Turns the XML of Word and OpenDocument texts into plain text. Both readers take XML events one
 * by one and hand letters, paragraphs, cells and notes to a TextFlow, which puts the text
 * together; a counter keeps out what is nested in elements to be passed over. For Word, the
 * numbering, styles and notes are read before the main part, because numbers and notes go into the
 * flow where the paragraph or the reference stands. A damaged part doesn't discard the text that
 * was read from it: a remark is added instead.
 */
#include "Formats/Documents/DocumentText.h"
#include "Formats/Documents/OfficeParts.h"
#include "Formats/Documents/TextFlow.h"
#include "Formats/Documents/WordNumbers.h"
#include "Formats/Documents/XMLEvents.h"

#include <QFileInfo>

using DocumentText::Parts;

// A sign of a font that has nothing but signs, by the place that it has there. Those are known that answer a question.
static QString sign(const QString &font, uint place)
{
    static const QMap<QString, QMap<uint, QString>> fonts{
        {"Wingdings", {{0x6f, "☐"}, {0xa8, "☐"}, {0xfb, "✗"}, {0xfc, "✓"}, {0xfd, "☒"}, {0xfe, "☑"}}},
        {"Wingdings 2", {{0x4f, "✗"}, {0x50, "✓"}, {0x52, "☑"}, {0x54, "☒"}, {0xa3, "☐"}}}};
    // Symbol fonts have their signs at F000 to F0FF, and for a font of the table the low byte
    // alone will do: F0FE and FE are both ☑ in Wingdings. A sign that the table lacks becomes
    // U+FFFD.
    if (place >> 8 == 0xf0 || fonts.contains(font))
        return fonts.value(font).value(place & 0xff, "\ufffd");
    return QStringView(QChar::fromUcs4(place)).toString();
}

namespace {

// The text of a part of a Word document.
class WordReader {
public:
    TextFlow flow;
    QMap<QString, QString> footnotes{}, endnotes{};
    std::optional<WordNumbers> numbers{};

    // Starts and ends of the elements to be passed over are counted even while everything else is
    // dropped, so that nested ones come out even. For w:pPrChange this matters twice: the old
    // w:pPr in it would empty place_ and ask for a second number. Deleted runs need no count, as
    // their text stands in w:delText, and only w:t and m:t let text through.
    void read(const XMLEvent &event)
    {
        // What was deleted or moved away, how a paragraph was before, and the second copy of a text box for older programs.
        if (event.name == u"w:moveFrom" || event.name == u"w:pPrChange" || event.name == u"mc:Fallback")
            passedOver_ += event.kind == XMLEvent::Kind::Start ? 1 : -1;
        else if (passedOver_ > 0)
            return;
        else if (event.kind == XMLEvent::Kind::Text)
            flow.add(isText_ ? event.text : QStringView());
        else if (event.name == u"w:t" || event.name == u"m:t")
            isText_ = event.kind == XMLEvent::Kind::Start;
        else if (event.kind == XMLEvent::Kind::Start)
            start(event);
        else
            end(event.name);
    }

private:
    void start(const XMLEvent &event)
    {
        // Inside w:tabs, a w:tab is a tab stop of the paragraph and no character of the text.
        if (event.name == u"w:tab" || event.name == u"w:ptab")
            flow.add(inTabs_ ? u"" : u"\t");
        else if (event.name == u"w:tabs")
            inTabs_ = true;
        else if (event.name == u"w:br" || event.name == u"w:cr")
            flow.add(u"\n");
        else if (event.name == u"w:pPr")
            place_ = {};
        else if (event.name == u"w:pStyle")
            place_.style = event.attribute(u"w:val").value_or("");
        else if (event.name == u"w:numId")
            place_.list = event.attribute(u"w:val").value_or("").toInt();
        else if (event.name == u"w:ilvl")
            place_.level = event.attribute(u"w:val").value_or("").toInt();
        else if (event.name == u"w:noBreakHyphen")
            flow.add(u"-");
        else if (event.name == u"w:sym" || event.name == u"w16se:symEx") // newer programs write emoji so
            addSign(event);
        else if (event.name == u"w:tc" || event.name == u"w:txbxContent")
            flow.begin();
        else if (event.name == u"w:footnoteReference" || event.name == u"w:endnoteReference")
            addNote((event.name == u"w:footnoteReference" ? footnotes : endnotes).value(event.attribute(u"w:id").value_or("")));
    }

    void end(QStringView name)
    {
        // The number is asked for when w:pPr ends: style, list and level are known then, and the
        // text of the paragraph is still to come. Readers of notes have no numbers, so paragraphs
        // there go without.
        if (name == u"w:p")
            flow.endParagraph();
        else if (name == u"w:pPr" && numbers)
            addNumber(numbers->next(place_));
        else if (name == u"w:tabs")
            inTabs_ = false;
        else if (name == u"w:tc")
            flow.endCell();
        else if (name == u"w:tr")
            flow.endRow();
        else if (name == u"w:txbxContent")
            flow.endBox();
    }

    void addSign(const XMLEvent &event)
    {
        // The attributes have the prefix of their element, "w:font" for w:sym and "w16se:font" for
        // w16se:symEx. The place in char is hexadecimal.
        const QString prefix = event.name.first(event.name.indexOf(u':') + 1).toString();
        const auto value = [&](const char *name) { return event.attribute(prefix + name).value_or(""); };
        flow.add(sign(value("font"), value("char").toUInt(nullptr, 16)));
    }

    void addNumber(const QString &number)
    {
        if (!number.isEmpty())
            flow.add(number + ' ');
    }

    void addNote(const QString &text)
    {
        // So it is for a reference whose id has no note, and for a note without text.
        if (text.isEmpty())
            return;
        flow.begin();
        flow.add(text);
        flow.endNote();
    }

    // Emptied when w:pPr starts, so that a paragraph doesn't take over the list of the one before.
    WordNumbers::Place place_; // of the paragraph
    int passedOver_ = 0;
    bool isText_ = false, inTabs_ = false;
};

}

// Notes stand in a part of their own, by the numbers that the text has for them. False when it is damaged.
static bool readNotes(const Parts &parts, const QString &document, const QString &kind, QMap<QString, QString> &notes)
{
    const QString part = OfficeParts::partOf(parts, document, kind + 's', QFileInfo(document).path() + '/' + kind + "s.xml");
    const QString element = "w:" + kind;
    QString id;
    std::optional<WordReader> reader;
    // A document without notes has no such part, which is no damage. Each note gets a fresh
    // reader, so that its text is kept apart from the others, and is stored when its element ends.
    return !parts.contains(part) || readXML(parts[part], [&](const XMLEvent &event) {
        if (event.starts(element)) {
            id = event.attribute(u"w:id").value_or("");
            reader.emplace();
        } else if (event.ends(element) && reader) {
            notes[id] = reader->flow.text();
            reader.reset();
        } else if (reader) {
            reader->read(event);
        }
    });
}

std::optional<QString> DocumentText::wordDocument(const Parts &parts)
{
    const QString document = OfficeParts::partOf(parts, "", "officeDocument", "word/document.xml");
    if (!parts.contains(document))
        return {};
    const auto other = [&](const char *kind) {
        return parts.value(OfficeParts::partOf(parts, document, kind, QString("word/%1.xml").arg(kind)));
    };
    WordReader reader;
    reader.numbers.emplace(other("numbering"), other("styles"));
    // The order of these three matters: references look up their notes while the document is read,
    // so the notes have to be there by then.
    const bool hasFootnotes = readNotes(parts, document, "footnote", reader.footnotes),
               hasEndnotes = readNotes(parts, document, "endnote", reader.endnotes),
               isWhole = readXML(parts[document], [&](const XMLEvent &event) { reader.read(event); });
    // The remark on the document is left to the flow. The one on the notes follows in a line of
    // its own, once even if both parts are damaged.
    return reader.flow.text(isWhole ? QString() : damagedHere) + (hasFootnotes && hasEndnotes ? QString() : '\n' + damagedHere);
}

QString DocumentText::openDocument(const Parts &parts)
{
    TextFlow flow;
    // depth is a count because a note stands inside a paragraph and has paragraphs itself: when
    // the note's text:p ends, depth goes from 2 to 1, and the rest of the outer paragraph is still
    // taken.
    int passedOver = 0, depth = 0; // paragraphs around the text
    const bool isWhole = readXML(parts.value("content.xml"), [&](const XMLEvent &event) {
        const QStringView name = event.name;
        const bool starts = event.kind == XMLEvent::Kind::Start;
        // What was deleted, remarks in the margin, and a note's sign, which gets a number here.
        if (name == u"text:tracked-changes" || name == u"office:annotation" || name == u"text:note-citation") {
            // Paragraphs inside a remark never reach depth, neither with their start nor with
            // their end, so it stays even.
            passedOver += starts ? 1 : -1;
        } else if (passedOver > 0) {
            return;
        } else if (event.kind == XMLEvent::Kind::Text) {
            // Line ends and indents of the file are no more than a space.
            if (depth > 0)
                flow.add(event.text.toString().replace('\n', ' '));
        } else if (name == u"text:p" || name == u"text:h") {
            depth += starts ? 1 : -1;
            if (!starts)
                flow.endParagraph();
        } else if (name == u"table:table-cell" || name == u"text:note" || name == u"draw:text-box") {
            if (starts)
                flow.begin();
            else if (name == u"text:note")
                flow.endNote();
            else if (name == u"draw:text-box")
                flow.endBox();
            else
                flow.endCell();
        } else if (event.ends(u"table:table-row")) {
            flow.endRow();
        } else if (starts && name == u"text:s") {
            // One element stands for a run of spaces, a single one without text:c. A count that is
            // 0 or can't be read becomes 1, and the upper limit keeps a huge one from filling the
            // memory.
            flow.add(QString(std::clamp(event.attribute(u"text:c").value_or("1").toInt(), 1, 1000), ' '));
        } else if (starts && (name == u"text:tab" || name == u"text:line-break")) {
            flow.add(name == u"text:tab" ? u"\t" : u"\n");
        }
    });
    return flow.text(isWhole ? QString() : damagedHere);
}
