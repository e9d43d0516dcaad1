import { LegalPage, LegalSection, SupportLink } from './LegalPage'

export function PrivacyPage() {
  return (
    <LegalPage title="Privacy Policy" revisedOn="2026-01-15">
      <LegalSection number={1} title="Information We Collect">
        <p>We collect what the service needs to do its work:</p>
        <ul>
          <li>account information, such as name, e-mail address, phone number and role;</li>
          <li>operational data, such as officer locations, incident reports and site details;</li>
          <li>credentials that officers file, such as guard cards and certifications;</li>
          <li>technical data, such as device type, browser and times of sign-in.</li>
        </ul>
      </LegalSection>
      <LegalSection number={2} title="How We Use Information">
        <p>We use this information to:</p>
        <ul>
          <li>run patrols, reports and alerts for your agency;</li>
          <li>keep officers safe and reachable while they are on duty;</li>
          <li>document the work done for your agency's clients;</li>
          <li>protect accounts, find faults and improve the service.</li>
        </ul>
        <p>We do not sell personal information.</p>
      </LegalSection>
      <LegalSection number={3} title="Data Security">
        <p>
          Data is encrypted on its way to our servers. Each agency can reach only its own records, and within an agency
          access follows the role of the person. No system is perfectly secure; we will inform you without delay if an
          incident affects your data.
        </p>
      </LegalSection>
      <LegalSection number={4} title="Location Data">
        <p>
          The app records the location of officers during an active patrol. By using this feature, your agency confirms
          that its personnel have consented to location tracking during working hours.
        </p>
      </LegalSection>
      <LegalSection number={5} title="Data Retention">
        <p>
          We keep records for as long as your agency's account is active, or for the shorter period that your agency
          sets. Officers can export their own data and ask for its deletion; some records must be kept longer where the
          law requires it.
        </p>
      </LegalSection>
      <LegalSection number={6} title="Contact">
        <p>
          Questions about your data? Write to <SupportLink />.
        </p>
      </LegalSection>
    </LegalPage>
  )
}
