#include "Sessions/Judgements/RoutineJudgement.h"

#include <QRegularExpression>

RoutineJudgement RoutineJudgement::read(const QString &answer)
{
    static const QRegularExpression ends("^[:,. \n]+|[:,. \n]+$");
    const QString line = answer.trimmed();
    if (line.startsWith("APPROVE", Qt::CaseInsensitive))
        return {Verdict::Approve};
    if (line.startsWith("REFUSE", Qt::CaseInsensitive))
        return {Verdict::Refuse, line.mid(6).remove(ends)};
    if (line.startsWith("ASK", Qt::CaseInsensitive))
        return {Verdict::AskUser, line.mid(3).remove(ends)};
    return {Verdict::AskUser, "The Chief of Staff's answer couldn't be read."};
}
