#include "Shared/FormTexts.h"

#include "Platform/Json.h"
#include "Shared/Workspaces/WorkspaceChanges.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QQmlProperty>

FormTexts &FormTexts::shared()
{
    // Never let go: forms may still be there while the program ends.
    static FormTexts &texts = *new FormTexts;
    return texts;
}

FormTexts::FormTexts()
{
    saving_.setSingleShot(true);
    saving_.setInterval(500);
    connect(&saving_, &QTimer::timeout, this, &FormTexts::save);
    connect(qApp, &QCoreApplication::aboutToQuit, this, &FormTexts::save);
    connect(&WorkspaceChanges::shared(), &WorkspaceChanges::removed, this, [this](const QString &workspace) { desks_.remove(workspace); });
}

static std::optional<QMap<QString, FormTexts::Texts>> formsIn(const Json &json)
{
    if (!json.is_object())
        return {};
    QMap<QString, FormTexts::Texts> forms;
    for (const auto &[form, texts] : json.items()) {
        const std::optional<FormTexts::Texts> read = JsonObject::table(texts);
        if (!read)
            return {};
        forms[QString::fromStdString(form)] = *read;
    }
    return forms;
}

FormTexts::Desk &FormTexts::desk(const Workspace &workspace)
{
    const auto known = desks_.find(workspace.handle);
    if (known != desks_.end() && known->folder == workspace.folder)
        return *known;
    Desk desk{.folder = workspace.folder, .file = KeptFile(workspace.folder + "/forms.json")};
    desk.forms = desk.file.read(formsIn).value_or(QMap<QString, Texts>());
    return *desks_.insert(workspace.handle, desk);
}

FormTexts::Texts FormTexts::of(const QString &form, const Workspace &workspace)
{
    return desk(workspace).forms.value(form);
}

void FormTexts::keep(const QString &form, const Texts &texts, const Workspace &workspace)
{
    Desk &desk = this->desk(workspace);
    if (desk.forms.value(form) == texts)
        return;
    if (texts.isEmpty())
        desk.forms.remove(form);
    else
        desk.forms[form] = texts;
    desk.isChanged = true;
    if (!saving_.isActive())
        saving_.start();
}

void FormTexts::follow(QQuickItem *view, const QString &form, const Workspace &workspace)
{
    // Its fields have their names when all of it is made.
    const auto begin = [view, form, workspace] { new FormFields(view, form, workspace); };
    QMetaObject::invokeMethod(view, begin, Qt::QueuedConnection);
}

void FormTexts::save()
{
    for (Desk &desk : desks_) {
        if (!desk.isChanged)
            continue;
        Json all = Json::object();
        for (const auto &[form, texts] : desk.forms.asKeyValueRange())
            all[form.toStdString()] = JsonObject::of(texts);
        // The workspace may be gone. A full disk may have room again later.
        desk.isChanged = QFileInfo::exists(desk.folder) && !desk.file.write(all);
        if (desk.isChanged)
            saving_.start();
    }
}

FormFields::FormFields(QQuickItem *view, const QString &form, const Workspace &workspace) :
    QObject(view), form_(form), workspace_(workspace)
{
    find(view);
    const FormTexts::Texts texts = FormTexts::shared().of(form, workspace);
    for (const auto &[name, field] : fields_.asKeyValueRange()) {
        if (texts.contains(name))
            field->setProperty("text", texts[name]);
        if (field->metaObject()->indexOfSignal("edited()") >= 0) // a text of several lines is an alias, whose changes aren't heard here
            connect(field, SIGNAL(edited()), this, SLOT(keep()));
        else
            QQmlProperty(field, "text").connectNotifySignal(this, SLOT(keep()));
    }
}

// A field says what it was given to begin with.
void FormFields::find(QQuickItem *item)
{
    if (item->property("given").isValid() && !item->property("isMade").toBool())
        fields_[item->property("name").toString()] = item;
    else
        for (QQuickItem *child : item->childItems())
            find(child);
}

void FormFields::keep()
{
    FormTexts::Texts texts;
    for (const auto &[name, field] : fields_.asKeyValueRange())
        if (field && field->property("text") != field->property("given"))
            texts[name] = field->property("text").toString();
    FormTexts::shared().keep(form_, texts, workspace_);
}
