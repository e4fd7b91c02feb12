#include "Formats/Documents/DocumentText.h"
#include "Formats/Documents/TextFlow.h"
#include "Platform/Wait.h"

#include <QSet>
#include <unicode/unistr.h>

namespace {

// Reads RTF: groups in braces, control words behind backslashes, and between them text in the letters of the font's language.
class RichTextReader {
public:
    explicit RichTextReader(const QByteArray &file) : file_(file) { }

    QString read()
    {
        for (int count = 0; at_ < file_.size(); ++count) {
            if (count % 100'000 == 0)
                throwIfCancelled();
            const char byte = file_[at_++];
            if (byte == '\\')
                readControl();
            else if (byte == '{')
                open();
            else if (byte == '}')
                close();
            else if (byte != '\r' && byte != '\n' && byte != 0)
                addByte(byte);
        }
        flush();
        return flow_.text();
    }

private:
    struct Group {
        bool isPassedOver = false; // holds no text of the document
        bool isFontTable = false;
        bool isNote = false, isBox = false;
        bool isHidden = false; // deleted, or marked as invisible
        bool isInTable = false;
        int font = 0;
        int standIns = 1; // letters behind each \u, for programs that don't know it
    };

    Group &group() { return groups_.last(); }
    bool isText() { return !group().isPassedOver && !group().isHidden; }

    void open()
    {
        flush();
        skip_ = 0;
        groups_.append(group());
        group().isNote = group().isBox = false;
    }

    void close()
    {
        flush();
        if (group().isNote)
            flow_.endNote();
        if (group().isBox)
            flow_.endBox();
        skip_ = 0;
        if (groups_.size() > 1)
            groups_.removeLast();
    }

    void addByte(char byte)
    {
        if (skip_ > 0)
            --skip_;
        else if (isText())
            bytes_ += byte;
    }

    void add(QStringView text)
    {
        flush();
        if (isText())
            flow_.add(text);
    }

    void flush()
    {
        if (bytes_.isEmpty())
            return;
        const QByteArray letters = "windows-" + QByteArray::number(codepages_.value(group().font, codepage_));
        icu::UnicodeString text(bytes_.constData(), int32_t(bytes_.size()), letters.constData());
        if (text.isBogus()) // nobody knows these letters
            text = icu::UnicodeString(bytes_.constData(), int32_t(bytes_.size()), "windows-1252");
        flow_.add(QStringView(text.getBuffer(), text.length()));
        bytes_.clear();
    }

    void readControl()
    {
        if (at_ == file_.size())
            return;
        const char first = file_[at_++];
        if (first == '\'') {
            const int byte = file_.mid(at_, 2).toInt(nullptr, 16);
            at_ += 2;
            return addByte(char(byte));
        }
        if (!isLetter(first))
            return readSign(first);
        const qsizetype start = at_ - 1;
        while (at_ < file_.size() && isLetter(file_[at_]))
            ++at_;
        const QByteArray word = file_.sliced(start, at_ - start);
        const qsizetype numberStart = at_;
        if (at_ < file_.size() && file_[at_] == '-')
            ++at_;
        while (at_ < file_.size() && file_[at_] >= '0' && file_[at_] <= '9')
            ++at_;
        bool hasNumber = false;
        const int number = file_.sliced(numberStart, at_ - numberStart).toInt(&hasNumber);
        if (at_ < file_.size() && file_[at_] == ' ')
            ++at_;
        if (skip_ > 0 && word != "bin")
            --skip_;
        else
            follow(word, hasNumber ? std::optional(number) : std::nullopt);
    }

    static bool isLetter(char byte) { return (byte >= 'a' && byte <= 'z') || (byte >= 'A' && byte <= 'Z'); }

    void readSign(char sign)
    {
        switch (sign) {
        case '*': // what only some programs know follows
            isOptional_ = true;
            return;
        case '~':
            return add(u"\u00a0");
        case '_':
            return add(u"-");
        case '\r':
        case '\n':
            return endParagraph();
        case '\\':
        case '{':
        case '}':
            return addByte(sign);
        default:
            return;
        }
    }

    void endParagraph()
    {
        flush();
        if (!isText())
            return;
        if (group().isInTable)
            flow_.add(u" ");
        else
            flow_.endParagraph();
    }

    void follow(const QByteArray &word, std::optional<int> number)
    {
        static const QSet<QByteArray> others{"annotation", "atnauthor", "atnid", "atntime", "colortbl", "comment", "datafield", "fldinst",
            "footer", "footerf", "footerl", "footerr", "ftncn", "ftnsep", "ftnsepc", "header", "headerf", "headerl", "headerr", "info",
            "listtable", "nonesttables", "nonshppict", "pict", "revtbl", "shprslt", "sp", "stylesheet", "themedata", "xe"};
        static const QMap<QByteArray, const char16_t *> signs{{"bullet", u"•"}, {"emdash", u"—"}, {"endash", u"–"}, {"emspace", u" "},
            {"enspace", u" "}, {"ldblquote", u"“"}, {"rdblquote", u"”"}, {"lquote", u"‘"}, {"rquote", u"’"}, {"line", u"\n"},
            {"tab", u"\t"}, {"nestcell", u" "}};
        const bool isOptional = std::exchange(isOptional_, false), isOn = number != 0;
        if (signs.contains(word)) {
            add(signs[word]);
        } else if (word == "u") {
            add(QString(QChar(ushort(number.value_or(0)))));
            skip_ = group().standIns;
        } else if (word == "par" || word == "sect" || word == "page") {
            endParagraph();
        } else if (word == "cell") {
            flush();
            flow_.closeCell();
        } else if (word == "row") {
            flush();
            flow_.endRow();
        } else if (word == "pard" || word == "intbl") {
            group().isInTable = word == "intbl";
        } else if (word == "uc") {
            group().standIns = std::clamp(number.value_or(1), 0, 100);
        } else if (word == "f") {
            flush();
            group().font = number.value_or(0);
        } else if (word == "deff") {
            group().font = number.value_or(0);
        } else if (word == "fcharset" && group().isFontTable) {
            static const QMap<int, int> codepages{{128, 932}, {129, 949}, {134, 936}, {136, 950}, {161, 1253}, {162, 1254}, {163, 1258},
                {177, 1255}, {178, 1256}, {186, 1257}, {204, 1251}, {222, 874}, {238, 1250}};
            if (codepages.contains(number.value_or(0)))
                codepages_[group().font] = codepages[*number];
        } else if (word == "ansicpg") {
            codepage_ = number.value_or(codepage_);
        } else if (word == "v" || word == "deleted") {
            flush();
            group().isHidden = isOn;
        } else if (word == "plain") {
            flush();
            group().isHidden = false;
        } else if (word == "bin") {
            at_ = std::min<qsizetype>(at_ + std::max(number.value_or(0), 0), file_.size());
        } else if (word == "fonttbl") {
            group().isPassedOver = group().isFontTable = true;
        } else if (word == "footnote" && isText()) {
            group().isNote = true;
            flow_.begin();
        } else if (word == "shptxt" && isText()) {
            group().isBox = true;
            flow_.begin();
        } else if (others.contains(word) || (isOptional && word != "shpinst")) {
            group().isPassedOver = true;
        }
    }

    const QByteArray &file_;
    qsizetype at_ = 0;
    QList<Group> groups_{{}};
    QMap<int, int> codepages_; // of the fonts that have one of their own
    int codepage_ = 1252;
    QByteArray bytes_; // of text, until its letters are known to be whole
    int skip_ = 0; // letters that stand in for the last \u
    bool isOptional_ = false;
    TextFlow flow_;
};

}

QString DocumentText::richText(const QByteArray &file)
{
    return RichTextReader(file).read();
}
