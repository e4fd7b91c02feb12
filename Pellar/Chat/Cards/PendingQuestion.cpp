#include "Chat/Cards/PendingQuestion.h"

#include "AIs/Keys/VendorKeys.h"
#include "Platform/Text.h"

#include <QElapsedTimer>
#include <QGuiApplication>
#include <QStyleHints>

// Since the last press, or since questions have changed their places.
static QElapsedTimer calm;

void PendingQuestion::moved()
{
    calm.start();
}

void PendingQuestion::setPending(const PendingApproval &pending)
{
    if (pending_ == pending)
        return;
    const bool isAnother = pending_.id != pending.id;
    if (isAnother && !pending_.id.isNull())
        moved();
    pending_ = pending;
    emit pendingChanged();
    if (isAnother) {
        set_leftOut({});
        set_showsDetails(false);
    }
    emit leftOutChanged();
}

QString PendingQuestion::title() const
{
    return pending_.request.plain.isEmpty() ? pending_.request.question : pending_.request.plain;
}

QString PendingQuestion::caller() const
{
    const ApprovalRequest &request = pending_.request;
    return request.agent.isEmpty() ? request.tool : request.agent + " · " + request.tool;
}

QString PendingQuestion::allowed() const
{
    const QStringList &rules = pending_.request.rules;
    return rules.isEmpty() ? "" : "Always allowing would allow " + rules.join(", ") + '.';
}

bool PendingQuestion::isPlain() const
{
    return !pending_.request.plain.isEmpty() && pending_.request.plain != pending_.request.question;
}

bool PendingQuestion::isLong() const
{
    const QString subject = pending_.request.subject.trimmed();
    return subject.contains('\n') || Text::isLongerThan(subject, 40); // so many in a narrow chat
}

bool PendingQuestion::hasDetails() const
{
    const QList<ApprovalChoice> &choices = pending_.request.choices;
    return isPlain() || std::any_of(choices.begin(), choices.end(), [](const ApprovalChoice &choice) {
        return Text::isLongerThan(choice.detail, 140) || choice.detail.split('\n', Qt::SkipEmptyParts).size() >= 3;
    });
}

QVariantList PendingQuestion::offered() const
{
    if (!pending_.request.offer)
        return {};
    const AddedModel &model = pending_.request.offer->model;
    QVariantList facts;
    for (const auto &[label, value] : std::initializer_list<std::pair<QString, QString>>{
             {"Model", model.name},
             {"Provider", VendorKeys::displayName(model.provider)},
             {"Category", Text::capitalised(nameOf(model.category))},
             {"Quality", Text::capitalised(nameOf(model.quality))},
             {"Notes", Text::capitalised(model.notes)},
         })
        if (label != "Notes" || !value.isEmpty())
            facts.append(QVariantMap{{"label", label}, {"value", value}});
    return facts;
}

QString PendingQuestion::allowing() const
{
    const qsizetype all = pending_.request.choices.size(), kept = all - leftOut().size();
    if (all < 2)
        return "Allow";
    return kept < all ? "Allow " + QString::number(kept) + " of " + QString::number(all) : "Allow All " + QString::number(all);
}

void PendingQuestion::toggle(int choice)
{
    QList<int> left = leftOut();
    if (!left.removeOne(choice))
        left.append(choice);
    set_leftOut(left);
}

void PendingQuestion::allow()
{
    if (leftOut().isEmpty()) {
        answer({ApprovalAnswer::Yes()});
        return;
    }
    ApprovalAnswer::Chosen chosen;
    for (int choice = 0; choice < pending_.request.choices.size(); ++choice)
        if (!leftOut().contains(choice))
            chosen.kept.insert(choice);
    answer(chosen.kept.isEmpty() ? ApprovalAnswer{ApprovalAnswer::No()} : ApprovalAnswer{chosen});
}

void PendingQuestion::allowAlways()
{
    answer({ApprovalAnswer::Always{pending_.request.rules}});
}

void PendingQuestion::refuse()
{
    answer({ApprovalAnswer::No()});
}

// The second press of a double click, or a key that is held down, was never meant for the question that comes next. Nor was the press
// for one that has just been answered elsewhere.
void PendingQuestion::answer(const ApprovalAnswer &answer)
{
    const bool isHurried = calm.isValid() && calm.elapsed() < QGuiApplication::styleHints()->mouseDoubleClickInterval();
    calm.start();
    if (!isHurried)
        emit answered(pending_.id, answer);
}
