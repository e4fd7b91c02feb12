#pragma once

#include "Platform/Record.h"

#include <QtQml/qqmlregistration.h>

struct DictationLanguage {
    Q_GADGET
    FIELD(QString, id) // "en_US"
    FIELD(QString, name) // in the user's own language
public:
    bool operator==(const DictationLanguage &) const = default;
};

// The languages in which the user can dictate: those that this computer has a model of.
class DictationSettings : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON
    // What the user chose; empty for the computer's own.
    Q_PROPERTY(QString language READ language WRITE setLanguage NOTIFY languageChanged)
    Q_PROPERTY(QString microphone READ microphone WRITE setMicrophone NOTIFY microphoneChanged)

public:
    DictationSettings();

    static QString language();
    static QString microphone();
    static void setLanguage(const QString &id);
    static void setMicrophone(const QString &id);
    Q_SIGNAL void languageChanged();
    Q_SIGNAL void microphoneChanged();

    // The folder of each language's model, by the language.
    static QMap<QString, QString> models(const QString &folder = "/usr/share/pocketsphinx/model");
    // The model for what the user chose; nothing chosen means the computer's own language, whatever the country.
    static std::optional<QString> modelFor(const QString &chosen, const QMap<QString, QString> &models = DictationSettings::models());

    static QList<DictationLanguage> languages(const QStringList &ids);
    Q_INVOKABLE static QList<DictationLanguage> languages() { return languages(models().keys()); }
    Q_INVOKABLE static QString title(const QString &id, const QList<DictationLanguage> &languages);
    Q_INVOKABLE static QList<DictationLanguage> found(const QString &words, const QList<DictationLanguage> &languages);
};
