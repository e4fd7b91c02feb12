/*
 * Keeps the answers to a ready start and begins its work once. The constructor reads back the
 * stored answers, and answer() stores the whole set after each change. take() sets answers and
 * canBegin together, so every change of the answers that may affect canBegin should go through it.
 */
#include "Home/CapabilityRequest.h"

#include "Platform/RunningWork.h"
#include "Platform/Trouble.h"
#include "Shared/FormTexts.h"

CapabilityRequest::CapabilityRequest(const Capability &capability, const QString &form, const Workspace &keeper, QObject *parent) :
    QObject(parent), capability_(capability), form_(form), keeper_(keeper)
{
    QVariantMap answers;
    for (const auto &[question, answer] : FormTexts::shared().of(form, keeper).asKeyValueRange())
        answers[question] = answer;
    take(answers);
}

void CapabilityRequest::take(const QVariantMap &answers)
{
    set_answers(answers);
    set_canBegin(capability_.canStart(answers) && !isBeginning());
}

void CapabilityRequest::answer(const QString &question, const QString &words)
{
    QVariantMap answers = this->answers();
    answers[question] = words;
    take(answers);
    FormTexts::Texts texts;
    for (const auto &[question, answer] : answers.asKeyValueRange())
        texts[question] = answer.toString();
    FormTexts::shared().keep(form_, texts, keeper_);
}

void CapabilityRequest::begin(const QString &folder, const std::function<void(const WorkRequest &)> &start)
{
    if (!canBegin())
        return;
    set_isBeginning(true);
    set_canBegin(false);
    set_trouble({});
    const auto prepare = [capability = capability_, answers = answers(), files = given_.files(), folder] {
        return RunningWork::run(folder, [&] { return WorkRequest::of(capability, answers, files, folder); });
    };
    beginning_ = Errand(prepare, [this, start](std::future<WorkRequest> prepared) {
        set_isBeginning(false);
        set_trouble(troubleWith([&] {
            // get() throws again what went wrong in preparing, before anything is cleared, so
            // after a failure the answers and files are still there for another try.
            start(prepared.get());
            given_.clear();
            set_answers({});
            FormTexts::shared().forget(form_, keeper_);
        }));
        // isBeginning is false by now, so this allows a new start if the answers that are left
        // suffice.
        take(answers());
    });
}
