#pragma once

#include "Markdown/RichDraft.h"
#include "Platform/Observed.h"

#include <QQuickItem>
#include <QTextBlock>

// Lets a TextEdit hold a message with its formats, and follows the place where the user writes.
class DraftEditor : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QQuickItem *area MEMBER area_ WRITE setArea)
    OBSERVED(TextStyle, looks) // of what is selected, or typed next
    OBSERVED(RichDraft::List, list) // that the caret's line belongs to
    OBSERVED(bool, hasWords)

public:
    enum Trait { Bold, Italic, Underlined };
    Q_ENUM(Trait)

    void setArea(QQuickItem *area);
    Q_INVOKABLE void write(const QString &markdown);
    Q_INVOKABLE QString markdown() const { return RichDraft::markdown(written()); }

    Q_INVOKABLE void toggle(Trait trait);
    Q_INVOKABLE void toggleList(RichDraft::List list);
    Q_INVOKABLE void toggleHeading();
    // A list goes on, and ends at an item that is still empty. After a heading comes plain text.
    Q_INVOKABLE void startNewLine();
    Q_INVOKABLE void breakLine();
    // What is copied here keeps its formats when it is pasted here.
    Q_INVOKABLE void copy();
    Q_INVOKABLE void paste();
    Q_INVOKABLE void undo() { step("undo"); }
    Q_INVOKABLE void redo() { step("redo"); }

private:
    template <class Change>
    void change(Change change);
    void step(const char *way);
    void take();
    void dress();
    void putCaret(int at);
    Q_SLOT void look();
    QTextCursor chosen() const;
    QList<QTextBlock> chosenLines() const;
    StyledText written() const;

    QQuickItem *area_ = nullptr;
    QTextDocument *document_ = nullptr;
    int start_ = 0; // of what is selected
    bool isChanging_ = false;
    bool isTyping_ = false; // it is the user who changes it
};
