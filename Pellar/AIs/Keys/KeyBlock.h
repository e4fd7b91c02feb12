#pragma once

#include "AIs/Keys/KeyHealth.h"
#include "Records/Agent.h"

// A model that can't be used now, because its provider turned the user's key down or can't be reached.
struct BlockedModel {
    Q_GADGET
    FIELD(QString, provider) // as the user knows it
    FIELD(ModelCategory, category)
    FIELD(QString, model) // its reference
    FIELD(QString, modelName) // "Anthropic's models" when several of them are blocked
    FIELD(QStringList, agents) // the names of those who are set to use it
    OPTIONAL_FIELD(AddedModel, backup) // that could stand in
    FIELD(bool, canChange) // whether the chat may go on with another model
    FIELD(bool, cannotReach)
    FIELD(bool, backupsOff)
    Q_PROPERTY(QString id READ id)
    Q_PROPERTY(QString advice READ advice)
    Q_PROPERTY(QString heading READ heading)
    Q_PROPERTY(QString symbol READ symbol)
    Q_PROPERTY(QString useTitle READ useTitle)
public:
    QString id() const { return provider.toLower() + '/' + nameOf(category); }
    // What has happened, and what the user can do.
    QString advice() const;
    QString heading() const; // "Anthropic · Text"
    QString symbol() const;
    QString useTitle() const; // the words of the button that puts the backup to use; empty without one
    bool operator==(const BlockedModel &) const = default;

private:
    QString until() const;
    QString withoutBackup(const QString &kind, const QString &action) const;
    QString defaultAdvice() const;
    QString chatAdvice() const;
};

// What keeps a chat from going on, and the message that waits for it. The card that shows it only lays it out.
struct KeyBlock {
    Q_GADGET
    FIELD(QList<BlockedModel>, rows)
    FIELD(QString, words) // the message that is held back; both are empty when there is none
    FIELD(QStringList, files)
    Q_PROPERTY(QString title READ title)
    Q_PROPERTY(QString closing READ closing)
public:
    using Row = BlockedModel;

    // At most one row for each provider that fails.
    static QList<Row> rowsFor(const QList<Agent> &agents, const KeyHealth &health);
    // Nothing when the model can be used.
    static std::optional<Row> rowFor(const Model &model, const QStringList &agents, bool canChange, const KeyHealth &health);
    // The user's default models for other things than text.
    static QList<Row> rowsForDefaults(const KeyHealth &health);

    bool isBlocking() const; // rather than only telling
    QString title() const;
    QString closing() const; // the words of the button that lets it be
    bool operator==(const KeyBlock &) const = default;
};

// Default models that work again after others stood in for them, and the message that waits for the user's choice.
struct DefaultsBack {
    Q_GADGET
    FIELD(QString, words)
    FIELD(QStringList, files)
    Q_PROPERTY(QString title READ title)
    Q_PROPERTY(QString advice READ advice)
    Q_PROPERTY(QString switching READ switching)
    Q_PROPERTY(QString keeping READ keeping)
public:
    QList<KeyHealth::Return> returns{};

    QString title() const;
    QString advice() const;
    QString switching() const; // the words of the button that switches back
    QString keeping() const; // and of the other one
    bool operator==(const DefaultsBack &) const = default;
};
