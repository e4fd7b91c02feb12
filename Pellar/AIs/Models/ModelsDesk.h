#pragma once

#include "AIs/Keys/KeyHealth.h"
#include "AIs/Models/ModelShelf.h"
#include "Platform/Rows.h"

// One of the user's models, as a list shows it.
struct ModelRow {
    Q_GADGET
    FIELD(QString, id) // its reference
    FIELD(AddedModel, model)
    FIELD(QString, detail) // "Anthropic · Premium"
    FIELD(QString, standing) // among the others, in a few words; often empty
    FIELD(bool, isInTrouble)
public:
    bool operator==(const ModelRow &) const = default;
};

// The models that the user added and the keys that they need, for the panel in which both are looked after.
class ModelsDesk : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(ModelShelf *shelf READ shelf CONSTANT)
    Q_PROPERTY(QVariantList agents READ agents WRITE setAgents NOTIFY agentsChanged) // those whose models count
    OBSERVED(QStringList, closed) // the titles of the parts that the user has closed
    OBSERVED(QVariantList, parts) // { title, name, rows } each, of those that have models
    OBSERVED(QStringList, assignments) // where agents use other models than the defaults
    OPTIONAL_OBSERVED(ModelEdit, edit) // the model that is being added or changed
    OBSERVED(QString, trouble) // why the last change failed
    OBSERVED(QString, keysHeading) // of keys that were turned down; empty when all work
    OBSERVED(QString, keysAdvice)
    OBSERVED(QStringList, keysSaid) // by whom and when
    OBSERVED(QVariantMap, standing) // in words, by provider, where its key doesn't work or another model stands in

public:
    explicit ModelsDesk(QObject *parent = nullptr);

    ModelShelf *shelf() { return &shelf_; }
    const QVariantList &agents() const { return agents_; }
    void setAgents(const QVariantList &agents);

    // Reads all anew, and asks the providers whether the keys work.
    Q_INVOKABLE void refresh();
    Q_INVOKABLE void checkKeys() { KeyHealth::shared().checkAll(); }
    Q_INVOKABLE void fold(const QString &part);

    Q_INVOKABLE void add(const ListedModel &model);
    Q_INVOKABLE void change(const AddedModel &model);
    Q_INVOKABLE static QString quality(const AddedModel &model) { return nameOf(model.quality); }
    // What was typed so far: it is there when the model is opened again, until it is saved or discarded.
    Q_INVOKABLE void type(const QString &name, const QString &quality, const QString &notes);
    Q_INVOKABLE void leave();
    Q_INVOKABLE void discard();
    Q_INVOKABLE void save();

    Q_INVOKABLE void makeDefault(const AddedModel &model);
    // What is lost with a model; empty when no agent uses it.
    Q_INVOKABLE QString warning(const AddedModel &model) const;
    Q_INVOKABLE void remove(const AddedModel &model);

    Q_SIGNAL void agentsChanged();

private:
    void showModels();
    void showKeys();
    void open(const AddedModel &model, bool isNew);
    bool attempt(const std::function<void()> &work);
    QList<Agent> staff() const;

    ModelShelf shelf_;
    QVariantList agents_;
    std::map<ModelCategory, Rows<ModelRow, &ModelRow::id>> rows_;
};
