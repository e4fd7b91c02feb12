#include "Chat/Dictation/DictationSettings.h"

#include "Platform/Preferences.h"
#include "Platform/Text.h"

#include <QDir>
#include <QLocale>
#include <algorithm>

static const QString languageKey = "dictationLanguage", microphoneKey = "dictationMicrophone";

DictationSettings::DictationSettings()
{
    connect(&Preferences::shared(), &Preferences::changed, this, [this](const QString &key) {
        if (key == languageKey)
            emit languageChanged();
        else if (key == microphoneKey)
            emit microphoneChanged();
    });
}

QString DictationSettings::language()
{
    return Preferences::shared().text(languageKey);
}

QString DictationSettings::microphone()
{
    return Preferences::shared().text(microphoneKey);
}

void DictationSettings::setLanguage(const QString &id)
{
    Preferences::shared().set(languageKey, id);
}

void DictationSettings::setMicrophone(const QString &id)
{
    Preferences::shared().set(microphoneKey, id);
}

QMap<QString, QString> DictationSettings::models(const QString &folder)
{
    QMap<QString, QString> models;
    for (const QFileInfo &model : QDir(folder).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        const QString name = model.fileName();
        const auto has = [&model](const QString &file) { return QFileInfo::exists(model.filePath() + '/' + file); };
        if (has(name + "/mdef") && has(name + ".lm.bin") && has("cmudict-" + name + ".dict"))
            models[QLocale(QString(name).replace('-', '_')).name()] = model.filePath();
    }
    return models;
}

std::optional<QString> DictationSettings::modelFor(const QString &chosen, const QMap<QString, QString> &models)
{
    if (models.contains(chosen))
        return models[chosen];
    const QLocale locale = chosen.isEmpty() ? QLocale() : QLocale(chosen); // "C" counts as English
    const QLocale::Language wanted = locale.language() == QLocale::C ? QLocale::English : locale.language();
    for (const auto &[id, folder] : models.asKeyValueRange())
        if (QLocale(id).language() == wanted)
            return folder;
    return {};
}

static QString nameOf(const QString &id)
{
    const QLocale locale(id);
    if (locale.language() == QLocale::C)
        return id;
    return QLocale::languageToString(locale.language()) + " (" + QLocale::territoryToString(locale.territory()) + ')';
}

QList<DictationLanguage> DictationSettings::languages(const QStringList &ids)
{
    QList<DictationLanguage> languages;
    for (const QString &id : ids)
        if (const DictationLanguage language{id, nameOf(id)}; !languages.contains(language))
            languages.append(language);
    std::ranges::stable_sort(languages, Text::isBefore, &DictationLanguage::name);
    return languages;
}

QString DictationSettings::title(const QString &id, const QList<DictationLanguage> &languages)
{
    const auto found = std::ranges::find(languages, id, &DictationLanguage::id);
    return found == languages.end() ? "Auto" : found->name;
}

QList<DictationLanguage> DictationSettings::found(const QString &words, const QList<DictationLanguage> &languages)
{
    const QString text = Text::trimmedOfSpaces(words);
    QList<DictationLanguage> found;
    for (const DictationLanguage &language : languages)
        if (language.name.contains(text, Qt::CaseInsensitive))
            found.append(language);
    return found;
}
