// The results of a .dat file (dat_file.h) as the options ask for them.
#include <algorithm>
#include <cmath>
#include <map>

#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/resultcast/dat_file.h"
#include "tools/resultcast/output_names.h"
#include "tools/resultcast/result_types.h"
#include "tools/resultcast/times.h"

namespace vortan::resultcast {
namespace {

// The type that the file names, or else the end of its own name.
std::string datasetName(const std::string& fileName, const std::string& given) {
  const std::string suffix = pathAfterLastUnderscore(fileName);
  if (resultTypeNamed(given)) return given;
  if (suffix == "_h") return "Water Level";
  if (suffix == "_d" || suffix == "_y") return "Depth";
  return given;
}

class DatResults : public MeshResults {
 public:
  DatResults(const CAST_OPTIONS& options, const MESH_2DM_TYPE& mesh)
      : options_(options), file_(options.input, mesh), steps_(file_.steps()) {
    if (options_.vectorOutput && !file_.isVector())
      failRun("ERROR - .dat file needs to be a Vector data set to output arrows");
    isCellCentred_ =
        checkResultSize({".dat", file_.valueCount(), file_.cellCount()}, options, mesh);
    if (steps_.empty()) failRun(joined("ERROR - No output times in ", options.input, "."));
    decimals_ = pathAfterLastUnderscore(options.input) == "_times" ? 2 : 4;
    if (options.outputTime) {
      steps_ = {dat_read_at_time(*options.outputTime)};
    } else {
      printLine("\nFound ", strFromInt(std::ssize(steps_)), " timesteps in .dat file.");
      printLine("Processing all output times.");
    }
    base_ = outputBase(options, steps_.size());
    settleLabels();
  }

  bool next(MESH_RESULT_TYPE& result) override {
    if (next_ == steps_.size()) {
      printLine("\nEnd of .dat file.\n\n   Done.\n Finished processing .dat file.");
      return false;
    }
    const DatFile::Step& step = steps_[next_];
    const float time = shownTime(step.time, options_);
    printLine("Reading data for time ", strFromRealDp(time, 5));
    file_.dat_read_timestep(step, result);
    result.time = time;
    result.timeLabel = labels_[next_++];
    result.name = nameOf(step.time);
    result.datasetName = datasetName(options_.input, file_.datasetName());
    result.isCellCentred = isCellCentred_;
    return true;
  }

 private:
  DatFile::Step dat_read_at_time(float wanted) const {
    const double tolerance = timeTolerance(options_, std::pow(10.0, -decimals_));
    printLine("\nTime search tolerance = ", strFromReal(static_cast<float>(tolerance)));
    const auto found = std::ranges::find_if(steps_, [&](const DatFile::Step& step) {
      return distanceFromTyped(static_cast<double>(step.time), wanted, options_) < tolerance;
    });
    if (found == steps_.end()) {
      std::string times;
      for (const DatFile::Step& step : steps_) {
        if (times.size() > 60) break;
        times += " " + strFromReal(shownTime(step.time, options_));
      }
      failRun("ERROR - Could not find specified timestep in .dat file.",
              joined("        Its times:", times, times.size() > 60 ? " ..." : ""));
    }
    printLine("...Found time ", strFromRealDp(wanted, 5), " in dat file.");
    return *found;
  }

  // Where two times would read the same, they are written with all their decimals.
  void settleLabels() {
    std::map<std::string, int> count;
    for (const DatFile::Step& step : steps_) {
      const std::string code = timeCode(step.time).text;
      const bool isExtreme = code == "Max" || code == "Min";
      labels_.push_back(isExtreme ? "Max" : strFromReal(shownTime(step.time, options_)));
      ++count[labels_.back()];
    }
    for (std::size_t i = 0; i < labels_.size(); ++i)
      if (labels_[i] != "Max" && count[labels_[i]] > 1)
        labels_[i] = strFromRealDp(shownTime(steps_[i].time, options_), decimals_);
  }

  std::string nameOf(float time) const {
    if (outputExtension(options_).empty()) return pathBaseName(options_.input);
    if (base_.isWhole) return base_.name;
    const TimeCode code = timeCode(time);
    const std::string label = "_t" + strFromRealDp(shownTime(time, options_), decimals_);
    const std::string input = pathBeforeLastUnderscore(options_.input);
    return build_output_name(options_, {.base = code.isThreshold ? input : base_.name,
                                        .time = code.text.empty() ? label : code.text,
                                        .isVector = file_.isVector()});
  }

  const CAST_OPTIONS& options_;
  DatFile file_;
  std::vector<DatFile::Step> steps_;  // that are converted
  std::vector<std::string> labels_;   // of each
  std::size_t next_ = 0;
  bool isCellCentred_ = false;
  int decimals_ = 4;
  OutputBase base_;
};

}  // namespace

std::unique_ptr<MeshResults> openDatResults(const CAST_OPTIONS& options,
                                            const MESH_2DM_TYPE& mesh) {
  return std::make_unique<DatResults>(options, mesh);
}

}  // namespace vortan::resultcast
