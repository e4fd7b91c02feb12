#include "Manager/RequestDraft.h"

#include "Shared/FormTexts.h"

static constexpr auto form = "Request", field = "What's wanted";

QString RequestDraft::words() const
{
    return FormTexts::shared().of(form, workspace_).value(field);
}

void RequestDraft::setWords(const QString &words)
{
    if (words == this->words())
        return;
    FormTexts::shared().keep(form, words.isEmpty() ? FormTexts::Texts() : FormTexts::Texts{{field, words}}, workspace_);
    if (!hasLostRecipient_)
        set_trouble({});
    emit wordsChanged();
}

void RequestDraft::send(const PersonnelChoice &who, const QString &name)
{
    const QString words = this->words().trimmed();
    if (words.isEmpty() || isSending())
        return;
    chooseRecipient();
    set_isSending(true);
    Summon request = Summons::request(words, who, workspace_.handle);
    request.answered = [here = QPointer(this), name, workspace = workspace_](bool hasBegun) {
        if (hasBegun)
            FormTexts::shared().forget(form, workspace);
        if (!here)
            return;
        here->set_isSending(false);
        if (hasBegun) {
            emit here->wordsChanged();
        } else {
            here->set_trouble("No chat could begin with " + name + ". What you wrote is kept here.");
            emit here->refused();
        }
    };
    Summons::shared().ask(request);
}

void RequestDraft::loseRecipient(const QString &name)
{
    hasLostRecipient_ = !words().trimmed().isEmpty();
    if (hasLostRecipient_)
        set_trouble(name + " isn't there any more. See whom it would go to now.");
}

void RequestDraft::chooseRecipient()
{
    hasLostRecipient_ = false;
    set_trouble({});
}
