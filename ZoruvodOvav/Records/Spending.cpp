#include "Records/Spending.h"

#include "Formats/PathPattern.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Records/UsageRecord.h"

#include <QMap>
#include <algorithm>
#include <cmath>
#include <mutex>

namespace {

using Amounts = QMap<QString, double>;
struct Kept {
    Amounts limits;
    Amounts spent;
};

}

static Amounts amounts(const Json &file, const char *name)
{
    Amounts amounts;
    for (const auto &[key, value] : JsonObject::object(file, name).items())
        if (value.is_number())
            amounts[QString::fromStdString(key)] = value.get<double>();
    return amounts;
}

// Nothing when there is a file that can't be understood.
static std::optional<Kept> read(const QString &file)
{
    try {
        const std::optional<QByteArray> contents = Files::read(file);
        if (!contents)
            return Kept();
        const std::optional<Json> json = JsonText::read(*contents);
        const auto isAmount = [](const Json &limit) { return limit.is_number(); };
        if (!json || !json->is_object() || !std::ranges::all_of(JsonObject::object(*json, "limits"), isAmount))
            return {};
        return Kept{amounts(*json, "limits"), amounts(*json, "spent")};
    } catch (const Failure &) {
        return {};
    }
}

static QByteArray text(const Amounts &amounts)
{
    QByteArrayList lines;
    for (const auto &[key, value] : amounts.asKeyValueRange()) {
        QByteArray number = QByteArray::number(value, 'f', 4);
        while (number.endsWith('0') && number.at(number.size() - 2) != '.')
            number.chop(1);
        lines.append("    " + JsonText::compact(Json(key)) + ": " + number);
    }
    return lines.join(",\n");
}

static QString dollars(double amount)
{
    return '$' + QString::number(std::round(amount * 100) / 100, 'f', 2);
}

QString Spending::amount(double amount)
{
    return amount < 0.01 ? "under a cent" : "about " + dollars(amount);
}

double Spending::spent(const QString &key, const QString &file)
{
    return read(file).value_or(Kept()).spent.value(key);
}

std::optional<QString> Spending::refusal(double cost, const QString &key, const QString &file, double underWay)
{
    const std::optional<Kept> kept = read(file);
    if (!kept) // the limits may be in it
        return PathPattern::abbreviated(file) +
            " can't be read, so nobody knows what may be spent. It wasn't made. Say so to the user, who can put the file right.";
    const double spent = kept->spent.value(key) + underWay;
    if (!kept->limits.contains(key) || kept->limits[key] + 0.0001 >= cost + spent)
        return {};
    return "This would cost " + amount(cost) + ", and " + dollars(spent) + " of the " + dollars(kept->limits[key]) +
        " the user allows for " + key + " is spent. It wasn't made. Say so to the user, who can raise the limit in " +
        PathPattern::abbreviated(file) + ".";
}

bool Spending::add(const UsageEntry &call, const QString &file)
{
    static std::mutex mutex;
    const std::lock_guard lock(mutex);
    const QString folder = file.section('/', 0, -2);
    if (std::optional<Kept> kept = read(file)) { // else the limits in it are the user's: they must not be lost
        kept->spent[call.model] += call.cost;
        try {
            Files::makeFolder(folder);
            Files::write(file, "{\n  \"limits\": {\n" + text(kept->limits) + "\n  },\n  \"spent\": {\n" + text(kept->spent) + "\n  }\n}\n");
        } catch (const Failure &) {
            return false;
        }
    }
    if (call.cost > 0)
        UsageRecord{folder + "/usage.jsonl"}.add(call);
    return true;
}
