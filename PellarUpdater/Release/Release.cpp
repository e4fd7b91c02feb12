#include "PellarUpdater/Release/Release.h"

#include "Formats/Archive.h"
#include "PellarUpdater/BundleSignature.h"
#include "PellarUpdater/UpdateManifest.h"
#include "PellarUpdater/UpdatePolicy.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"

#include <QDir>
#include <gnu/libc-version.h>
#include <memory>
#include <openssl/evp.h>
#include <openssl/pem.h>

void Release::sign(const AppBundle &bundle, const QString &keyFile)
{
    const std::unique_ptr<std::FILE, decltype(&std::fclose)> file(std::fopen(QFile::encodeName(keyFile).constData(), "r"), std::fclose);
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(
        file ? PEM_read_PrivateKey(file.get(), nullptr, nullptr, nullptr) : nullptr, EVP_PKEY_free);
    if (!key || EVP_PKEY_id(key.get()) != EVP_PKEY_ED25519)
        throw Failure(keyFile + " holds no private Ed25519 key.");
    const QByteArray text = BundleSignature::text(bundle);
    QByteArray signature(64, '\0');
    size_t size = signature.size();
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> signing(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    if (EVP_DigestSignInit(signing.get(), nullptr, nullptr, nullptr, key.get()) != 1 ||
        EVP_DigestSign(signing.get(), reinterpret_cast<uchar *>(signature.data()), &size, reinterpret_cast<const uchar *>(text.constData()),
            text.size()) != 1)
        throw Failure("The build couldn't be signed.");
    Files::write(bundle.signature(), signature);
}

void Release::publish(const AppBundle &bundle, const QString &host, const QString &site)
{
    const AppBundle::Info info = bundle.readInfo();
    if (!info.identifier || !info.version || !info.build())
        throw Failure("The build doesn't say what it is.");
    const QString folder = site + "/updates/stable/", archive = QString("Pellar-%1.zip").arg(*info.build());
    const UpdatePolicy policy = UpdatePolicy::of(*info.identifier, host, {});
    UpdateManifest manifest{
        .version = *info.version, .build = *info.build(), .minimumOS = gnu_get_libc_version(), .url = UpdatePolicy::address(host, archive)};
    policy.validateTransport(policy.feed); // or no program would ever ask there
    Files::makeFolder(folder); // which may lie beside the bundle itself
    QStringList others = QDir(bundle.parentFolder()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
    others.removeAll(AppBundle::name);
    Archive::zip(bundle.parentFolder(), folder + archive, others);
    manifest.sha256 = BundleSignature::digest(folder + archive);
    manifest.write(folder + "latest.json"); // last, when the archive is there
}
