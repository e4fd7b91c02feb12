/*
 * Keeps a JSON file that maps a provider's name to the reference of another model, and exchanges a
 * model for that one when its provider has an entry. Each call reads the file anew, so a change by
 * set counts from the next call on.
 */
#include "Records/ModelStandIns.h"

#include "Formats/Discard.h"
#include "Platform/DataFolder.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Providers/Providers.h"

#include <QFileInfo>

QString ModelStandIns::file()
{
    return DataFolder::path() + "/standins.json";
}

using Table = QMap<QString, QString>;

// Nothing when the text is no such table.
static std::optional<Table> tableOf(const QByteArray &text)
{
    return JsonObject::table(JsonText::read(text).value_or(Json()));
}

QMap<QString, QString> ModelStandIns::all(const QString &file)
{
    try {
        // Text that is no table counts as empty here, while set keeps a copy of it.
        return tableOf(Files::read(file).value_or("")).value_or(Table());
    } catch (const Failure &) {
        return {};
    }
}

std::optional<QString> ModelStandIns::reference(const QString &provider, const QString &file)
{
    const Table table = all(file);
    const auto found = table.find(provider.toLower());
    return found == table.end() ? std::nullopt : std::optional(*found);
}

void ModelStandIns::set(const std::optional<QString> &reference, const QString &provider, const QString &file)
{
    const QString folder = QFileInfo(file).path();
    // A Failure while reading isn't caught, so set ends before it writes anything.
    const std::optional<QByteArray> text = Files::read(file);
    std::optional<Table> table = text ? tableOf(*text) : Table();
    // This is reached only with text that is no table: without a file the table is empty, not
    // absent, so text has a value here.
    if (!table) {
        Files::write(folder + '/' + Files::freeName(folder, QFileInfo(file).fileName()), *text); // it is kept beside the new one
        table = Table();
    }
    if (reference)
        table->insert(provider.toLower(), *reference);
    else
        table->remove(provider.toLower());
    // The last entry takes the file with it.
    if (table->isEmpty())
        return Discard::item(file, false);
    Files::makeFolder(folder);
    Files::write(file, JsonText::pretty(JsonObject::of(*table), JsonText::Slashes::Escaped));
}

// The exchange is made once: if a's entry leads to a model of b, an entry for b isn't looked up. A
// reference that names no known model leaves the model as it was.
Model ModelStandIns::resolved(const Model &model, const QString &file)
{
    const std::optional<QString> standIn = reference(model.provider, file);
    const std::optional<Model> found = standIn ? Providers::model(*standIn) : std::nullopt;
    return found ? *found : model;
}
