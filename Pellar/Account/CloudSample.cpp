/*
 * Gathers the request that the user tries out on the cloud page, and shows and saves the picture
 * that comes back. choose() and attach() fill the fields that input() puts together, and
 * canGenerate() holds them against the catalog. beginGenerating() hands the input over and bars
 * another request until the generating flag and any pending request are cleared.
 */
#include "Account/CloudStudio.h"
#include "Platform/Files.h"
#include "Platform/Trouble.h"
#include "Shared/FileDialog.h"

#include <QStringDecoder>

CloudInput CloudStudio::input() const
{
    // The attachment's name decides whether a document goes along: document_ keeps its old bytes
    // after the name is cleared.
    return {.service = selection_,
        .prompt = prompt(),
        .sampleDocument = sample(),
        .document = attachment().isEmpty() ? std::nullopt : std::optional(document_)};
}

bool CloudStudio::canGenerate() const
{
    return !pending() && !generating() && catalog() && catalog()->permits(input());
}

CloudInput CloudStudio::beginGenerating()
{
    clearOutput();
    // The input is copied before the attachment is cleared, or the document would be left out of
    // it.
    const CloudInput input = this->input();
    set_attachment({});
    set_generating(true);
    return input;
}

void CloudStudio::showProgress(const QString &text)
{
    // Progress that arrives after the end of the generation is dropped and can't overwrite the
    // final text.
    if (generating())
        set_text(text);
}

void CloudStudio::clearOutput()
{
    job_.reset();
    set_text({});
    set_image({});
    set_expires({});
    set_removed(false);
}

std::optional<QString> CloudStudio::output() const
{
    return job_ ? job_->output : std::nullopt;
}

std::optional<QString> CloudStudio::missingImage() const
{
    // Has a value only for a completed job whose file was neither removed nor already loaded.
    return job_ && job_->state == CloudJob::State::Completed && !removed() && image().isEmpty() ? job_->output : std::nullopt;
}

QString CloudStudio::imageAddress() const
{
    return image().isEmpty() ? QString() : "data:image/png;base64," + QString::fromLatin1(image().toBase64());
}

void CloudStudio::choose(const QString &service)
{
    // An unknown name selects Intelligence.
    const CloudService chosen = valueNamed<CloudService>(service).value_or(CloudService::Intelligence);
    if (chosen == selection_)
        return;
    selection_ = chosen;
    set_sample(false);
    set_attachment({});
    emit serviceChanged();
}

void CloudStudio::chooseText(QQuickItem *view)
{
    // With a file attached, the same call drops it and opens no dialog.
    if (!attachment().isEmpty())
        return set_attachment({});
    QFileDialog *const dialog = FileDialog::over(view, this, "Choose a UTF-8 text file up to 4 KB. Generate sends it to Pellar Cloud.");
    dialog->setMimeTypeFilters({"text/plain"});
    connect(dialog, &QFileDialog::fileSelected, this, &CloudStudio::attach);
    dialog->open();
}

void CloudStudio::attach(const QString &file)
{
    QByteArray document;
    // When reading fails, the document stays empty and is turned down below with the same message
    // as an empty file.
    troubleWith([&] { document = Files::read(file, 4096).value_or(""); });
    // Stateless makes a character cut off at the end an error: a file whose last byte is a lone
    // 0xC3 is refused.
    QStringDecoder decoder(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    const QString text = decoder(document);
    if (decoder.hasError() || text.trimmed().isEmpty() || text.contains(QChar(0)))
        return set_error("Choose a nonempty UTF-8 text file up to 4 KB.");
    document_ = document;
    set_sample(false); // only one document goes with a request
    set_attachment(file.section('/', -1));
    set_error({});
}

void CloudStudio::saveImage(QQuickItem *view)
{
    if (image().isEmpty())
        return;
    QFileDialog *const dialog = FileDialog::over(view, this, "Save Image");
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->setMimeTypeFilters({"image/png"});
    dialog->setDefaultSuffix("png");
    dialog->selectFile("Pellar.png");
    connect(dialog, &QFileDialog::fileSelected, this, &CloudStudio::saveImageAs);
    dialog->open();
}

void CloudStudio::saveImageAs(const QString &file)
{
    if (!troubleWith([&] { Files::write(file, image()); }).isEmpty())
        set_error("Couldn’t save the image. Choose another location.");
}
