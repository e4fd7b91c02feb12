#include "Creations/Kinds/Deck/Deck.h"

#include "Platform/Failure.h"

#define POINTERHOLDER_TRANSITION 4 // their old pointers are left out
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>
#include <qpdf/QPDFWriter.hh>

QByteArray Deck::joined(const QList<QByteArray> &documents)
{
    try {
        QPDF whole;
        whole.emptyPDF();
        QPDFPageDocumentHelper pages(whole);
        std::vector<std::unique_ptr<QPDF>> parts; // read until all is written
        for (const QByteArray &document : documents) {
            parts.push_back(std::make_unique<QPDF>());
            parts.back()->setSuppressWarnings(true);
            parts.back()->processMemoryFile("slide", document.constData(), document.size());
            for (const QPDFPageObjectHelper &page : QPDFPageDocumentHelper(*parts.back()).getAllPages())
                pages.addPage(page, false);
        }
        QPDFWriter writer(whole);
        writer.setOutputMemory();
        writer.setObjectStreamMode(qpdf_o_generate);
        writer.setDeterministicID(true); // the same slides are the same file
        writer.write();
        const std::shared_ptr<Buffer> written = writer.getBufferSharedPointer();
        if (!pages.getAllPages().empty())
            return {reinterpret_cast<const char *>(written->getBuffer()), qsizetype(written->getSize())};
    } catch (const std::exception &) {
        // A slide that is no PDF.
    }
    throw Failure("the slides couldn't be put together as a PDF.");
}
