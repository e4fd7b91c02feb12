#include "Formats/Formula.h"

#include "Platform/Text.h"

#include <QRegularExpression>

using Formula::Problem;

namespace {

class Parser {
public:
    Parser(const QString &formula, const Formula::Lookup &numberOf) : formula_(formula), numberOf_(numberOf) { }

    double whole()
    {
        const double value = sum();
        skipSpaces();
        if (place_ < formula_.size())
            throw Problem("“" + formula_ + "” can't be read past “" + rest() + "”");
        return value;
    }

private:
    double sum()
    {
        double value = product();
        while (const std::optional<QChar> sign = take(u"+-"))
            value += *sign == '+' ? product() : -product();
        return value;
    }

    double product()
    {
        double value = term();
        while (const std::optional<QChar> sign = take(u"*×/÷")) {
            const double next = term();
            if (*sign == '*' || *sign == u'×') {
                value *= next;
                continue;
            }
            if (next == 0)
                throw Problem("it divides by zero");
            value /= next;
        }
        return value;
    }

    double term()
    {
        double sign = 1;
        while (take(u"-"))
            sign = -sign;
        return sign * (take(u"(") ? inParentheses() : take(u"[") ? named() : number());
    }

    double inParentheses()
    {
        if (++depth_ > 1000) // each takes its share of the thread's stack
            throw Problem("it has too many “(” inside each other");
        const double value = sum();
        if (!take(u")"))
            throw Problem("a “(” is never closed");
        --depth_;
        return value;
    }

    double named()
    {
        const qsizetype end = formula_.indexOf(']', place_);
        if (end < 0)
            throw Problem("a “[” is never closed");
        const QString name = Text::trimmedOfSpaces(formula_.mid(place_, end - place_));
        place_ = end + 1;
        if (const std::optional<double> number = numberOf_(name))
            return *number;
        throw Problem("there's no number for [" + name + "]");
    }

    double number()
    {
        skipSpaces();
        const qsizetype start = place_;
        while (place_ < formula_.size() && (formula_[place_].isNumber() || formula_[place_] == '.'))
            ++place_;
        bool isNumber;
        const double value = formula_.mid(start, place_ - start).toDouble(&isNumber);
        if (isNumber)
            return value;
        place_ = start;
        throw Problem("a number or a [name] is expected" + (rest().isEmpty() ? QString(" at the end") : " at “" + rest() + "”"));
    }

    std::optional<QChar> take(QStringView wanted)
    {
        skipSpaces();
        if (place_ < formula_.size() && wanted.contains(formula_[place_]))
            return formula_[place_++];
        return {};
    }

    void skipSpaces()
    {
        while (place_ < formula_.size() && formula_[place_].isSpace())
            ++place_;
    }

    QString rest() const { return formula_.mid(place_); }

    const QString formula_;
    const Formula::Lookup &numberOf_;
    qsizetype place_ = 0;
    int depth_ = 0;
};

}

double Formula::value(const QString &formula, const Lookup &numberOf)
{
    return Parser(formula, numberOf).whole();
}

QStringList Formula::names(const QString &formula)
{
    static const QRegularExpression name("\\[([^\\]]+)\\]");
    QStringList names;
    for (auto found = name.globalMatch(formula); found.hasNext();)
        names.append(Text::trimmedOfSpaces(found.next().captured(1)));
    return names;
}
