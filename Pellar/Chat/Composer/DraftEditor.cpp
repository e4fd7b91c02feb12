#include "Chat/Composer/DraftEditor.h"

#include "Markdown/DrawnText.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>
#include <QQuickTextDocument>
#include <QTextCursor>
#include <QTextDocumentFragment>
#include <algorithm>

static QTextCharFormat format(const TextStyle &style)
{
    return DrawnText::format(style, 15, Theme::fallback()); // none of these styles has a colour
}

static TextStyle style(const QTextCharFormat &format)
{
    const bool isHeading = format.intProperty(QTextFormat::FontPixelSize) > 17;
    return {.isBold = !isHeading && format.fontWeight() >= QFont::Bold,
        .isItalic = format.fontItalic(),
        .isUnderlined = format.fontUnderline(),
        .isHeading = isHeading};
}

static void select(QTextCursor &cursor, int start, int end)
{
    cursor.setPosition(start);
    cursor.setPosition(end, QTextCursor::KeepAnchor);
}

static int bodyStart(const QTextBlock &line)
{
    return line.position() + RichDraft::prefix(line.text()).length;
}

static bool isHeading(const QTextBlock &line)
{
    for (auto piece = line.begin(); !piece.atEnd(); ++piece)
        if (piece.fragment().position() + piece.fragment().length() > bodyStart(line) && !style(piece.fragment().charFormat()).isHeading)
            return false;
    return true;
}

void DraftEditor::setArea(QQuickItem *area)
{
    area_ = area;
    document_ = area->property("textDocument").value<QQuickTextDocument *>()->textDocument();
    // Between the two the caret moves on, and what the format bar showed while the user typed must still be known.
    connect(document_, &QTextDocument::contentsChange, this, [this] {
        if (!isChanging_)
            isChanging_ = isTyping_ = true;
    });
    connect(document_, &QTextDocument::contentsChanged, this, [this] {
        if (!isTyping_)
            return;
        isTyping_ = false;
        dress();
        isChanging_ = false;
        take();
    });
    for (const char *signal : {SIGNAL(cursorPositionChanged()), SIGNAL(selectionStartChanged()), SIGNAL(selectionEndChanged())})
        connect(area, signal, this, SLOT(look()));
}

void DraftEditor::write(const QString &markdown)
{
    isChanging_ = true;
    document_->setUndoRedoEnabled(false);
    document_->clear();
    QTextCursor cursor(document_);
    QTextBlockFormat lines;
    lines.setLineHeight(3, QTextBlockFormat::LineDistanceHeight);
    cursor.setBlockFormat(lines);
    const StyledText text = RichDraft::rich(markdown);
    for (const StyledText::Run &run : text.runs)
        cursor.insertText(text.text.mid(run.start, run.length), format(run.style));
    document_->setUndoRedoEnabled(true);
    isChanging_ = false;
    take();
}

void DraftEditor::toggle(Trait trait)
{
    static constexpr bool TextStyle::*traits[] = {&TextStyle::isBold, &TextStyle::isItalic, &TextStyle::isUnderlined};
    const auto changed = [switched = traits[trait], isOn = !(looks().*traits[trait])](TextStyle style) {
        if (!style.isHeading)
            style.*switched = isOn;
        return style;
    };
    area_->forceActiveFocus();
    const QTextCursor chosen = this->chosen();
    if (!chosen.hasSelection()) {
        set_looks(changed(looks()));
        return;
    }
    change([&, runs = written().runs](QTextCursor &cursor) {
        for (const StyledText::Run &run : runs) {
            const int start = std::max<int>(run.start, chosen.selectionStart()), end = std::min<int>(run.end(), chosen.selectionEnd());
            if (start >= end)
                continue;
            select(cursor, start, end);
            cursor.setCharFormat(format(changed(run.style)));
        }
    });
}

void DraftEditor::toggleList(RichDraft::List list)
{
    const QList<QTextBlock> lines = chosenLines();
    const bool wasOn = std::ranges::all_of(lines, [&](const QTextBlock &line) { return RichDraft::prefix(line.text()).list == list; });
    change([&](QTextCursor &cursor) {
        for (qsizetype at = 0; at < lines.size(); ++at) {
            select(cursor, lines[at].position(), bodyStart(lines[at]));
            cursor.insertText(wasOn ? "" : list == RichDraft::Bullets ? "• " : QString::number(at + 1) + ". ", QTextCharFormat());
        }
    });
    putCaret(lines.last().position() + lines.last().length() - 1);
}

void DraftEditor::toggleHeading()
{
    const int end = chosen().selectionEnd();
    const QList<QTextBlock> lines = chosenLines();
    const bool wasOn = std::ranges::all_of(lines, isHeading);
    change([&](QTextCursor &cursor) {
        for (const QTextBlock &line : lines) {
            select(cursor, bodyStart(line), line.position() + line.length() - 1);
            cursor.setCharFormat(format({.isHeading = !wasOn}));
        }
    });
    putCaret(end);
}

void DraftEditor::startNewLine()
{
    const QTextCursor caret = chosen();
    const QString line = caret.block().text();
    const RichDraft::Prefix prefix = RichDraft::prefix(line);
    const bool isItem = !caret.hasSelection() && prefix.length > 0 && caret.positionInBlock() >= prefix.length;
    const bool endsHeading = !caret.hasSelection() && looks().isHeading && caret.atBlockEnd();
    if (!isItem && !endsHeading) {
        breakLine();
        return;
    }
    change([&](QTextCursor &cursor) {
        if (isItem && line.size() == prefix.length) {
            cursor.movePosition(QTextCursor::StartOfBlock, QTextCursor::KeepAnchor);
            cursor.removeSelectedText();
            return;
        }
        const QString next = prefix.list == RichDraft::Bullets ? "• " : QString::number(line.left(prefix.length - 2).toInt() + 1) + ". ";
        cursor.insertText('\n' + (isItem ? next : QString()), QTextCharFormat());
    });
}

void DraftEditor::breakLine()
{
    change([this](QTextCursor &cursor) { cursor.insertText("\n", format(looks())); });
}

static constexpr auto formatted = "formatted";

void DraftEditor::copy()
{
    const QTextDocumentFragment words = chosen().selection();
    if (words.isEmpty())
        return;
    auto *copied = new QMimeData;
    copied->setText(words.toPlainText());
    copied->setProperty(formatted, QVariant::fromValue(words));
    QGuiApplication::clipboard()->setMimeData(copied);
}

void DraftEditor::paste()
{
    const QMimeData *copied = QGuiApplication::clipboard()->mimeData();
    if (!copied || !copied->hasText())
        return;
    const QVariant words = copied->property(formatted);
    change([&](QTextCursor &cursor) {
        if (words.isValid())
            cursor.insertFragment(words.value<QTextDocumentFragment>());
        else
            cursor.insertText(copied->text(), format(looks()));
    });
}

void DraftEditor::step(const char *way)
{
    isChanging_ = true;
    QMetaObject::invokeMethod(area_, way);
    isChanging_ = false;
    take();
}

template <class Change>
void DraftEditor::change(Change change)
{
    isChanging_ = true;
    QTextCursor cursor = chosen();
    cursor.beginEditBlock();
    change(cursor);
    cursor.endEditBlock();
    isChanging_ = false;
    take();
}

// Gives what was just typed the look that the format bar shows.
void DraftEditor::dress()
{
    QTextCursor cursor = chosen();
    if (cursor.position() <= start_)
        return;
    select(cursor, start_, cursor.position());
    if (style(cursor.charFormat()) == looks())
        return;
    cursor.joinPreviousEditBlock();
    cursor.setCharFormat(format(looks()));
    cursor.endEditBlock();
}

void DraftEditor::take()
{
    look();
    QTextBlock line = document_->begin();
    while (line.isValid() && line.text().trimmed().isEmpty())
        line = line.next();
    set_hasWords(line.isValid());
}

void DraftEditor::putCaret(int at)
{
    area_->setProperty("cursorPosition", at);
    area_->forceActiveFocus();
}

void DraftEditor::look()
{
    if (isChanging_)
        return;
    QTextCursor cursor = chosen();
    start_ = cursor.selectionStart();
    set_list(RichDraft::prefix(document_->findBlock(start_).text()).list);
    if (cursor.hasSelection())
        cursor.setPosition(start_ + 1);
    set_looks(style(cursor.charFormat()));
}

QTextCursor DraftEditor::chosen() const
{
    QTextCursor cursor(document_);
    const int last = document_->characterCount() - 1; // when the text gets shorter, the caret still stands behind it for a moment
    select(cursor, std::min(area_->property("selectionStart").toInt(), last), std::min(area_->property("selectionEnd").toInt(), last));
    return cursor;
}

QList<QTextBlock> DraftEditor::chosenLines() const
{
    const QTextCursor chosen = this->chosen();
    QList<QTextBlock> lines;
    for (QTextBlock line = document_->findBlock(chosen.selectionStart()); line.isValid() && line.position() <= chosen.selectionEnd();
         line = line.next())
        lines.append(line);
    return lines;
}

StyledText DraftEditor::written() const
{
    const QString text = document_->toPlainText();
    StyledText written;
    for (QTextBlock line = document_->begin(); line.isValid(); line = line.next()) {
        if (line.position() > 0)
            written.append("\n");
        for (auto piece = line.begin(); !piece.atEnd(); ++piece)
            written.append(text.mid(piece.fragment().position(), piece.fragment().length()), style(piece.fragment().charFormat()));
    }
    return written;
}
