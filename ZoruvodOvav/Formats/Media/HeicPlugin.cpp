#include <QColorSpace>
#include <QImageIOPlugin>
#include <libheif/heif.h>
#include <memory>

// Lets Qt read the photos of iPhones, for which Debian has no plug-in.

namespace {

using Context = std::unique_ptr<heif_context, decltype([](heif_context *context) { heif_context_free(context); })>;
using Photo = std::unique_ptr<heif_image_handle, decltype([](heif_image_handle *photo) { heif_image_handle_release(photo); })>;
using Pixels = std::unique_ptr<heif_image, decltype([](heif_image *pixels) { heif_image_release(pixels); })>;

class HeicHandler : public QImageIOHandler {
public:
    static bool isHeic(QIODevice *device)
    {
        const QByteArray start = device->peek(12);
        const heif_filetype_result type = heif_check_filetype(reinterpret_cast<const uint8_t *>(start.constData()), int(start.size()));
        // The brand "mif1" doesn't tell how the photo is packed: whether it can be read shows when it is.
        return type == heif_filetype_yes_supported || (type == heif_filetype_maybe && start.endsWith("mif1"));
    }

    bool canRead() const override
    {
        setFormat("heic");
        return !isRead_ && (photo_ || isHeic(device()));
    }

    bool supportsOption(ImageOption option) const override { return option == Size; }
    QVariant option(ImageOption option) const override
    {
        if (option != Size || !open())
            return {};
        return QSize(heif_image_handle_get_width(photo_.get()), heif_image_handle_get_height(photo_.get()));
    }

    bool read(QImage *image) override
    {
        heif_image *decoded = nullptr;
        if (isRead_ || !open() ||
            heif_decode_image(photo_.get(), &decoded, heif_colorspace_RGB, heif_chroma_interleaved_RGBA, nullptr).code)
            return false;
        const Pixels pixels(decoded);
        const QSize size(heif_image_get_width(decoded, heif_channel_interleaved), heif_image_get_height(decoded, heif_channel_interleaved));
        const bool hasAlpha = heif_image_handle_has_alpha_channel(photo_.get());
        if (!allocateImage(size, hasAlpha ? QImage::Format_RGBA8888 : QImage::Format_RGBX8888, image))
            return false;
        int length;
        const uint8_t *rows = heif_image_get_plane_readonly(decoded, heif_channel_interleaved, &length);
        for (int row = 0; row < size.height(); ++row)
            std::copy_n(rows + qsizetype(row) * length, size.width() * 4, image->scanLine(row));
        QByteArray profile(heif_image_handle_get_raw_color_profile_size(photo_.get()), Qt::Uninitialized);
        if (!profile.isEmpty() && heif_image_handle_get_raw_color_profile(photo_.get(), profile.data()).code == heif_error_Ok)
            image->setColorSpace(QColorSpace::fromIccProfile(profile));
        return isRead_ = true;
    }

private:
    bool open() const
    {
        if (photo_)
            return true;
        data_ = device()->readAll();
        context_.reset(heif_context_alloc());
        heif_image_handle *photo = nullptr;
        if (heif_context_read_from_memory_without_copy(context_.get(), data_.constData(), data_.size(), nullptr).code == heif_error_Ok &&
            heif_context_get_primary_image_handle(context_.get(), &photo).code == heif_error_Ok)
            photo_.reset(photo);
        return bool(photo_);
    }

    mutable QByteArray data_;
    mutable Context context_;
    mutable Photo photo_;
    bool isRead_ = false;
};

}

class HeicPlugin : public QImageIOPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QImageIOHandlerFactoryInterface_iid FILE "HeicPlugin.json")

public:
    Capabilities capabilities(QIODevice *device, const QByteArray &format) const override
    {
        return format == "heic" || (format.isEmpty() && device && HeicHandler::isHeic(device)) ? CanRead : Capabilities();
    }

    QImageIOHandler *create(QIODevice *device, const QByteArray &format) const override
    {
        auto *handler = new HeicHandler;
        handler->setDevice(device);
        handler->setFormat(format);
        return handler;
    }
};

#include "HeicPlugin.moc"
