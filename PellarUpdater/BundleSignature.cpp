#include "PellarUpdater/BundleSignature.h"

#include "PellarUpdater/UpdatePolicy.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"

#include <QDirIterator>
#include <QSysInfo>
#include <memory>
#include <openssl/evp.h>

using Digest = std::unique_ptr<EVP_MD_CTX, decltype([](EVP_MD_CTX *digest) { EVP_MD_CTX_free(digest); })>;
using Key = std::unique_ptr<EVP_PKEY, decltype([](EVP_PKEY *key) { EVP_PKEY_free(key); })>;

static const uchar *bytes(const QByteArray &array)
{
    return reinterpret_cast<const uchar *>(array.constData());
}

QByteArray BundleSignature::digest(const QString &file)
{
    QFile contents(file);
    const Digest digest(EVP_MD_CTX_new()); // measured: Qt's own takes six times as long
    bool isRead = contents.open(QIODevice::ReadOnly | QIODevice::Unbuffered) && EVP_DigestInit_ex(digest.get(), EVP_sha256(), nullptr);
    QByteArray piece(1 << 20, Qt::Uninitialized);
    qint64 size = 0;
    while (isRead && (size = contents.read(piece.data(), piece.size())) > 0)
        isRead = EVP_DigestUpdate(digest.get(), piece.constData(), size);
    QByteArray result(32, '\0');
    if (!isRead || size < 0 || !EVP_DigestFinal_ex(digest.get(), reinterpret_cast<uchar *>(result.data()), nullptr))
        throw Failure(QString("“%1” couldn't be read: %2.").arg(QFileInfo(file).fileName(), contents.errorString()));
    return result.toHex();
}

// With a line end in its name, one file could pass for two.
static bool isPlain(const QByteArray &name)
{
    return std::ranges::none_of(name, [](char letter) { return uchar(letter) < ' '; });
}

QByteArray BundleSignature::text(const AppBundle &bundle)
{
    QMap<QByteArray, QByteArray> lines; // by the path, and so in its order
    QDirIterator items(bundle.path, QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
    while (items.hasNext()) {
        const QString path = items.next();
        const QFileInfo item = items.fileInfo();
        const QByteArray name = QFile::encodeName(path.mid(bundle.path.size() + 1));
        if (item.isSymLink() || !(item.isDir() || item.isFile()) || !isPlain(name))
            throw Failure(QString("“%1” can't be part of a signed build.").arg(path));
        if (item.isFile() && path != bundle.signature())
            lines[name] = (item.permission(QFile::ExeOwner) ? "x " : "f ") + digest(path) + ' ' + name;
    }
    return (UpdatePolicy::current().identifier + " linux-" + QSysInfo::buildCpuArchitecture()).toUtf8() + '\n' +
        QByteArrayList(lines.values()).join('\n') + '\n';
}

bool BundleSignature::isSound(const AppBundle &bundle, const QByteArray &publicKey)
{
    const QByteArray signature = Files::read(bundle.signature(), 64).value_or(""), signedText = text(bundle);
    const Key key(EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, bytes(publicKey), publicKey.size()));
    const Digest check(EVP_MD_CTX_new());
    return key && EVP_DigestVerifyInit(check.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
        EVP_DigestVerify(check.get(), bytes(signature), signature.size(), bytes(signedText), signedText.size()) == 1;
}
