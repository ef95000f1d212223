#include "formats/pdf_import/pdf_file.h"

#define POINTERHOLDER_TRANSITION 4
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFExc.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>

#include "platform/files.h"

namespace quv::pdf_import::inside {
namespace {

const Failure encrypted{"Choose an unencrypted PDF."};

/// Passes each operator in the content of a page to the path reader, with the numbers before it.
class Operators : public QPDFObjectHandle::ParserCallbacks {
  public:
    explicit Operators(PathReader& reader) : reader_(reader) {}
    Outcome outcome = Done{};

    void handleObject(QPDFObjectHandle object, std::size_t, std::size_t) override {
        if (object.isNumber()) {
            numbers_.push_back(object.getNumericValue());
        } else if (object.isOperator()) {
            outcome = reader_.operate(object.getOperatorValue(), numbers_);
            numbers_.clear();
            if (!outcome) terminateParsing();
        }
    }
    void handleEOF() override {}

  private:
    PathReader& reader_;
    std::vector<double> numbers_;
};

/// Returns the length of the page's unit in points (1/72 inch). It is above 1 on some large plans,
/// because no page may be longer than 14,400 units.
double points_per_unit(QPDFObjectHandle page) {
    QPDFObjectHandle unit = page.getKey("/UserUnit");
    const double points = unit.isNumber() ? unit.getNumericValue() : 1;
    return points > 0 ? points : 1;
}

/// Opens a PDF file and returns what `work(pdf)` returns. Fails for files that are encrypted,
/// damaged or too large.
template <class T, class Work>
Result<T> with_pdf(const std::filesystem::path& file, const Work& work) {
    constexpr std::uintmax_t largest = 128 << 20;
    std::error_code error;
    const std::uintmax_t size = std::filesystem::file_size(file, error);
    if (error) return Failure{error.message()};
    if (size > largest) return Failure{"PDF exceeds 128 MiB."};
    const Result<std::string> bytes = platform::read_file(file);
    if (!bytes) return Failure{bytes.reason()};
    try {
        QPDF pdf;
        pdf.setSuppressWarnings(true);
        pdf.processMemoryFile("PDF", bytes->data(), bytes->size());
        if (pdf.isEncrypted()) return encrypted;
        return work(pdf);
    } catch (const QPDFExc& problem) {
        if (problem.getErrorCode() == qpdf_e_password) return encrypted;
        return Failure{problem.getMessageDetail()};
    } catch (const std::exception& problem) {
        return Failure{problem.what()};
    }
}

}  // namespace

Result<std::size_t> count_pages(const std::filesystem::path& file) {
    return with_pdf<std::size_t>(file, [](QPDF& pdf) -> Result<std::size_t> {
        return QPDFPageDocumentHelper(pdf).getAllPages().size();
    });
}

Result<std::vector<PagePath>> read_page(const std::filesystem::path& file, std::size_t page) {
    using Paths = std::vector<PagePath>;
    return with_pdf<Paths>(file, [page](QPDF& pdf) -> Result<Paths> {
        auto pages = QPDFPageDocumentHelper(pdf).getAllPages();
        if (page < 1 || page > pages.size()) return Failure{"No such PDF page."};
        PathReader reader(points_per_unit(pages[page - 1].getObjectHandle()));
        Operators operators(reader);
        pages[page - 1].parseContents(&operators);
        if (!operators.outcome) return Failure{operators.outcome.reason()};
        Paths paths = reader.take();
        if (paths.empty()) return Failure{"No supported vector paths on this page."};
        return paths;
    });
}

}  // namespace quv::pdf_import::inside
